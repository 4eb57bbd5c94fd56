/*
 * Builds the connection tab: a terms notice, a card for the ads sign-in and a second card for the
 * conversion upload. The health prop decides what each card shows as connected. Inside the ads
 * card, a form picks the account to manage; while its field is empty it looks up candidate
 * accounts and fills in a lone match, but nothing is stored until Save is pressed.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { adsKey, adsQuery } from '../ads/ads-service'
import { ConnectionCard } from '../ads/connection-card'
import { UnwatchedCapNotice } from '../ads/unwatched-cap-notice'
import { GOOGLE, type GoogleAdsHealth } from './google-platform'

const schema = z.object({ customerId: z.string() })
/**
 * Groups a run of ten digits: '1234567890' becomes '123-456-7890'. Text without such a run,
 * including '' and an ID that already has hyphens, comes back unchanged. The form submits the
 * hyphenated text as it stands.
 */
const hyphenated = (id: string) => id.replace(/(\d{3})(\d{3})(\d{4})/, '$1-$2-$3')

function AccountForm({ saved }: { saved: string }) {
  // adsKey gets no operation here, so the invalidation is not narrowed to a single Google query.
  const save = useStoreMutation({
    mutationFn: (storeId, values: z.infer<typeof schema>) =>
      GOOGLE.call({ storeId, action: 'set_customer', ...values }),
    invalidates: [adsKey(GOOGLE)],
    successToast: 'Saved',
    errorToast: 'Could not save',
  })
  const form = useZodForm({
    schema,
    defaultValues: { customerId: hyphenated(saved) },
    onSubmit: save.mutateAsync,
  })
  // Drives both the lookup and the Save button: clearing the field enables the query and disables
  // saving.
  const isEmpty = !form.watch('customerId')
  // Disabling the query once the field is filled stops fetching but keeps the data already loaded,
  // so the select still has its options after one is picked.
  const lookUp = useQuery({
    ...adsQuery<{ customers: string[] }>(GOOGLE, useStoreId(), 'getAccounts'),
    enabled: isEmpty,
  })
  const customerIds = lookUp.data?.customers.map(hyphenated) ?? []
  // Undefined for none or several candidates, so the form chooses by itself only when there is
  // nothing to choose between.
  const only = customerIds.length === 1 ? customerIds[0] : undefined
  // Taken out of form so that the effect depends on these two functions and not on the whole form
  // object.
  const { setValue, getValues } = form
  // Looks at the field again when it runs, so an ID typed during the lookup is not overwritten.
  // The field's value is not a dependency, so clearing a filled-in ID does not by itself bring it
  // back.
  useEffect(() => {
    if (only && !getValues('customerId')) setValue('customerId', only)
  }, [only, setValue, getValues])
  const hint = customerIds.length
    ? 'Auto-detected from your Google account — pick the one to manage.'
    : 'Your account ID appears here automatically once your Google Ads API access is approved.'
  const field = { form, name: 'customerId', label: 'Ads account', className: 'flex-1' } as const
  return (
    <Form form={form} className="gap-1.5">
      <div className="flex max-w-md items-end gap-2">
        {customerIds.length > 1 ? (
          <SelectField
            {...field}
            options={['', ...customerIds].map((id) => ({ value: id, label: id || 'Select your account…' }))}
          />
        ) : (
          <TextField {...field} placeholder={lookUp.isFetching ? 'Finding your account…' : '123-456-7890'} />
        )}
        <Button type="submit" variant="primary" busy={save.isPending} disabled={isEmpty}>
          Save
        </Button>
      </div>
      <p className="text-ink-soft text-xs">
        {lookUp.isFetching ? 'Looking up the accounts you can manage…' : hint}
      </p>
    </Form>
  )
}

export function GoogleAdsConnectionTab({ health }: { health: GoogleAdsHealth }) {
  const name = usePlatformDisplayName()
  // One acceptance flag serves both cards, though each has its own connection.
  const card = { platform: GOOGLE, hasAcceptedTerms: health.aup.accepted }
  // The cap notice stays until the ads account is both connected and has a customer ID; signing in
  // alone does not remove it.
  return (
    <>
      <Notice title="Acceptable-Use terms">
        Connecting Google Ads means {name} manages ad campaigns on your behalf, within the limits you set. Ads
        that break Google's policies can affect the service for everyone, so we screen every ad before it goes
        live.
      </Notice>
      {!(health.ads.connected && health.ads.customerId) && <UnwatchedCapNotice platform={GOOGLE} />}
      <ConnectionCard
        {...card}
        target="ads"
        title="Google Ads account"
        connectLabel="Connect Google Ads"
        connected={health.ads.connected}
      >
        <AccountForm saved={health.ads.customerId ?? ''} />
      </ConnectionCard>
      <ConnectionCard
        {...card}
        target="dm"
        title="Conversion upload (Data Manager)"
        description="Lets your campaigns get credit for online and in-store sales they drove. Separate from the Ads connection."
        connectLabel="Connect Data Manager"
        connected={health.dm.connected}
      />
    </>
  )
}
