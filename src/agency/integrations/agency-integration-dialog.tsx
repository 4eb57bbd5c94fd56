/*
 * Lets an agency enter its own app credentials for one provider and choose whether merchants are
 * offered it. The provider's spec drives the form: each field becomes an input filed under config
 * or secrets, and the redirect and webhook URLs are shown for copying. On submit the plain values
 * and the offer flag are merged with what is stored, then saved through a confirmation step that
 * may supply a code. A submit closes the dialog only if the save reports success.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useBranding } from '@/foundation/deployment/use-branding'
import { settings } from '@/foundation/runtime/settings'
import { includedAddress } from '@/services/agencies/agency-service'
import { CheckboxField, FieldError, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Badge } from '@/ui/badge'
import { Notice } from '@/ui/notice'
import { CopyField } from '../copy-field'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import {
  type AgencyIntegration,
  agencyApiClientQuery,
  agencyIntegrationsQuery,
  saveAgencyIntegration,
} from './integrations-service'
import type { AgencyIntegrationProvider } from './providers'
import { useConfirmedChange } from './use-confirmed-change'

/**
 * Trims each value on parsing, so spaces pasted around a key are not saved.
 */
const byAlias = z.record(z.string(), z.string().trim())
const schema = z.object({ config: byAlias, secrets: byAlias, enabled: z.boolean() })

/**
 * Config values and the offer flag share one flat record so that they merge together, which means
 * no field alias may be called enabled.
 */
type Merged = Record<string, string | boolean>

/** Where merchants return after signing in: the agency's own host, also while the console is open on the platform's. */
function useMerchantOrigin(): string {
  const { agency } = useAgency()
  const { isAgency } = useBranding()
  // Until the API client has loaded, or when it has no host, the agency's included address stands
  // in.
  const host = useQuery(agencyApiClientQuery(agency.id)).data?.api_host ?? includedAddress(agency)
  const { origin, protocol, port } = location
  // The port is empty on the scheme's default one, so the colon is added only for another, such as
  // :5173.
  return isAgency ? origin : `${protocol}//${host}${port && `:${port}`}`
}

interface AgencyIntegrationDialogProps {
  agencyId: string
  spec: AgencyIntegrationProvider
  existing: AgencyIntegration | undefined
  onClose: () => void
}

export function AgencyIntegrationDialog({ agencyId, spec, existing, onClose }: AgencyIntegrationDialogProps) {
  const { provider, label, fields } = spec
  const origin = useMerchantOrigin()
  const { confirmed, dialog } = useConfirmedChange(agencyId)
  const queryClient = useQueryClient()
  // Keeps the row as it was when the dialog opened. The existing prop can change when the list is
  // fetched again, and the merge needs the values the member started from.
  const [seenIntegration] = useState(existing)
  const save = useAppMutation({
    async mutationFn({ config, secrets, enabled }: z.output<typeof schema>) {
      // A staleTime of 0 makes fetchQuery ask the server instead of trusting the cache. Typed
      // values lie underneath, so an alias that the stored row lacks, or a row deleted meanwhile,
      // falls back to what was typed.
      const readAgain = async (): Promise<Merged> => {
        const storedIntegrations = await queryClient.fetchQuery({
          ...agencyIntegrationsQuery(agencyId),
          staleTime: 0,
        })
        const present = storedIntegrations.find((one) => one.provider === provider)
        return { ...config, ...present?.config, enabled: present?.enabled ?? enabled }
      }
      const typedConfig: Merged = { ...config, enabled }
      const { enabled: isOffered, ...texts } = seenIntegration
        ? await mergedRecord(
            typedConfig,
            { ...seenIntegration.config, enabled: seenIntegration.enabled },
            readAgain,
          )
        : typedConfig
      // Parsing again ensures that only strings are left once enabled has been taken out. Secrets
      // skip the merge, since a blank one already means keep.
      const values = { provider, config: byAlias.parse(texts), secrets, enabled: isOffered === true }
      return confirmed(`save your ${label} credentials`, (code) =>
        saveAgencyIntegration(agencyId, values, code),
      )
    },
    invalidates: [agencyIntegrationsQuery(agencyId).queryKey],
    errorToast: false,
    onSuccess: (isSaved) => isSaved && onClose(),
  })
  // Builds the starting values of one group: for Klaviyo, initial(false) gives client_id and
  // initial(true) gives client_secret, each blank if nothing is found for it.
  const initial = (secret: boolean) =>
    Object.fromEntries(
      fields
        .filter((field) => field.secret === secret)
        .map(({ alias }) => [alias, existing?.config[alias] ?? '']),
    )
  const form = useZodForm({
    schema,
    defaultValues: { config: initial(false), secrets: initial(true), enabled: existing?.enabled ?? false },
    onSubmit: save.mutateAsync,
  })
  const { config, secrets, enabled } = form.watch()
  const isStored = (alias: string) => existing?.configured_secrets.includes(alias)
  // Nothing is required while the offer is off, so half-finished credentials can be saved. Once it
  // is on, Klaviyo with a client ID typed but a secret neither typed nor stored yields Client
  // Secret here, which disables Save. The ?? reaches secrets only when config has no such alias.
  const missingFields = fields.filter(
    ({ alias }) => enabled && !isStored(alias) && !(config[alias] ?? secrets[alias])?.trim(),
  )
  return (
    <>
      <FormDialog
        form={form}
        title={label}
        description={spec.summary}
        submitLabel="Save"
        submitDisabled={missingFields.length > 0}
        onClose={onClose}
      >
        <Notice>{spec.registrationNote}</Notice>
        {(spec.redirectPaths ?? ['/integrations']).map((path) => (
          <CopyField key={path} label="Redirect URL" value={`${origin}${path}`} />
        ))}
        {spec.hasWebhook && (
          <CopyField label="Webhook URL" value={`${settings.platformApiUrl}/functions/v1/shopify-webhooks`} />
        )}
        <p className="-mt-2 text-ink-faint text-xs">
          Add these to your app in the provider’s dashboard exactly as shown.
        </p>
        {fields.map(({ alias, label, secret, help }) => (
          <TextField
            key={alias}
            form={form}
            name={secret ? `secrets.${alias}` : `config.${alias}`}
            type={secret ? 'password' : 'text'}
            // Browsers ignore "off" on passwords, and would fill in the person's own.
            autoComplete={secret ? 'new-password' : 'off'}
            label={label}
            hint={help}
            aside={isStored(alias) && <Badge tone="success">Saved</Badge>}
            placeholder={isStored(alias) ? '••••••••  (leave blank to keep)' : undefined}
          />
        ))}
        <CheckboxField
          form={form}
          name="enabled"
          label="Offer this to my merchants"
          hint="Leave off while you finish setting the app up at the provider. Your merchants see it only once this is on."
        />
        <FailureNotice error={save.error} fallback="Could not save." />
        <FieldError>
          {missingFields.length > 0 &&
            `Add ${missingFields.map((field) => field.label).join(', ')} before offering this to your merchants.`}
        </FieldError>
      </FormDialog>
      {dialog}
    </>
  )
}
