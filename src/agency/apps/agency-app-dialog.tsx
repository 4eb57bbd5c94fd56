/*
 * Adds or edits an app that an agency offers its merchants, in one dialog for both cases. The form
 * starts from the given app or from blank defaults. A submit passes a few checks, then asks for a
 * one-time code, and only then runs the mutation. An edit is first merged with a fresh read of the
 * saved app, so that changes made elsewhere in the meantime are taken into account.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useStepUpPrompt } from '@/foundation/auth/use-step-up-prompt'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { MISSED_EVENTS } from '@/services/integrations/extension-catalogue'
import { SelectField, SwitchField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { toastError } from '@/ui/toast'
import { type AppForm, appSchema, appValuesOf, PROVIDER_KINDS, providerInterfaceNoun } from './app-values'
import { type AgencyExtension, agencyExtensionsQuery, saveAgencyExtension } from './apps-service'

/**
 * The empty value means the app provides none of the known kinds, and it is what makes the
 * settings tab fields appear. Kinds without an option text are not offered.
 */
const KIND_OPTIONS = [
  { value: '', label: 'Something of your own' },
  ...PROVIDER_KINDS.flatMap(({ key, option }) => (option ? { value: key, label: option } : [])),
]

const EXECUTION_OPTIONS = [
  { value: 'remote', label: 'On your own servers' },
  { value: 'hosted', label: 'On Merovant' },
]

/**
 * Keyed by the values of EXECUTION_OPTIONS, so a new option needs a hint here as well.
 */
const EXECUTION_HINTS = {
  remote: 'You run it and we send it a signed request. It can receive callbacks from outside services.',
  hosted:
    'It can’t run yet: there is no way to give us its code. Until there is, run it on your own servers.',
}

/**
 * Turns a saved app, or null for a new one, into form values. The address starts blank even for a
 * saved app, and on an edit blank stands for keeping the current one. The merge uses this function
 * for both the first and the later reading, so the two can be compared field by field.
 */
const formOf = (app: AgencyExtension | null): AppForm => ({
  name: app?.name ?? '',
  provides: app?.provides ?? '',
  execution: app?.execution ?? 'remote',
  address: '',
  hasTab: app?.surface?.tab === true,
  tabName: app?.surface?.name ?? '',
  installByDefault: app?.install_by_default ?? false,
})

interface AgencyAppDialogProps {
  agencyId: string
  app: AgencyExtension | null
  onClose: () => void
}

export function AgencyAppDialog({ agencyId, app, onClose }: AgencyAppDialogProps) {
  const { promptStepUp, dialog } = useStepUpPrompt()
  // Made once for as long as the dialog is open, so a second attempt after a failed save sends the
  // same id and not a new one.
  const [idOfNew] = useState(newId)
  const queryClient = useQueryClient()
  // Fixed at the first render. If the list is fetched again while the dialog is open, `app` may
  // change, but the merge still needs the values the user started from.
  const [seenApp] = useState(() => formOf(app))
  const save = useAppMutation({
    async mutationFn({ code, ...values }: AppForm & { code: string }) {
      // A staleTime of 0 makes fetchQuery ask the backend even when the list is cached. An app
      // that is no longer in the list reads as blank defaults.
      const readAgain = async () => {
        const apps = await queryClient.fetchQuery({ ...agencyExtensionsQuery(agencyId), staleTime: 0 })
        return formOf(apps.find(({ id }) => id === app?.id) ?? null)
      }
      // A new app has no saved record to merge with, so its values go through as they are.
      const merged = app ? await mergedRecord(values, seenApp, readAgain) : values
      // The code is taken out of the values above and passed separately, so it does not become
      // part of the app.
      return saveAgencyExtension(agencyId, appValuesOf(merged), { id: app?.id, newId: idOfNew }, code)
    },
    invalidates: [agencyExtensionsQuery(agencyId).queryKey],
    successToast: app ? 'App updated' : 'App added',
    errorToast: (error) => ({
      title: 'Could not save',
      description: getErrorMessage(error, 'Please try again'),
    }),
    onClose,
  })

  // The checks come before the prompt, so nobody fetches a code for a form that cannot be saved
  // yet.
  async function submit(values: AppForm) {
    if (!values.name) return toastError('Name it first')
    // Only a new remote app must have an address. On an edit, a blank field passes.
    if (!app && values.execution === 'remote' && !values.address)
      return toastError(
        'Where should we send it?',
        'A remote app needs the address on your servers that receives the request.',
      )
    const code = await promptStepUp({
      scope: 'agency_pricing',
      sender: 'agency-otp',
      agencyId,
      actionLabel: app
        ? `change the ${values.name} app, which runs for every merchant you have`
        : `add the ${values.name} app for every merchant you have`,
    })
    // Without a code nothing is saved and the dialog stays open with its values. Waiting for the
    // mutation keeps the submit pending until the save has ended.
    if (code) await save.mutateAsync({ ...values, code })
  }

  const form = useZodForm({
    schema: appSchema,
    defaultValues: seenApp,
    onSubmit: submit,
  })
  // Watched because they decide which fields and hints are shown: the address only for remote
  // apps, the tab switch only without a known kind, and the tab's name only once that switch is
  // on.
  const { provides, execution, hasTab, installByDefault } = form.watch()
  return (
    <>
      <FormDialog
        form={form}
        title={app ? `Edit ${app.name}` : 'Add an app'}
        description="Your merchants see this under your name and enter their own account details."
        submitLabel={app ? 'Save changes' : 'Add app'}
        pendingLabel="Saving…"
        onClose={onClose}
      >
        <TextField form={form} name="name" label="Name" required placeholder="Square" maxLength={100} />
        <SelectField
          form={form}
          name="provides"
          label="What it is"
          options={KIND_OPTIONS}
          hint={
            provides
              ? `Your merchants will find it with their other ${providerInterfaceNoun(provides)}.`
              : 'It will get its own place in their settings, or sit under Extensions.'
          }
        />
        <SelectField
          form={form}
          name="execution"
          label="Where it runs"
          options={EXECUTION_OPTIONS}
          hint={EXECUTION_HINTS[execution]}
        />
        {execution === 'remote' && (
          <TextField
            form={form}
            name="address"
            type="url"
            label="Address on your servers"
            hint={`Saving an address emails you a link to the signing secret. ${MISSED_EVENTS}`}
            placeholder={
              app ? 'Leave blank to keep the current address' : 'https://api.youragency.com/apps/square'
            }
          />
        )}
        {!provides && (
          <SwitchField
            form={form}
            name="hasTab"
            aria-label="Give it its own settings tab"
            label="Give it its own tab in your merchants' settings"
          />
        )}
        {!provides && hasTab && (
          <TextField
            form={form}
            name="tabName"
            label="Tab name"
            hideLabel
            placeholder="Tab name (defaults to the app name)"
            maxLength={100}
          />
        )}
        <SwitchField
          form={form}
          name="installByDefault"
          aria-label="Set up for new merchants automatically"
          label="Set it up automatically for merchants you onboard from now on"
          hint={
            installByDefault &&
            'Merchants already trading are not touched — they install it themselves, or you do it for them.'
          }
        />
      </FormDialog>
      {dialog}
    </>
  )
}
