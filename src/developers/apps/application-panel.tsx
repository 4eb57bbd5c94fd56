/*
 * Shows the form for creating a developer app application or editing an existing one, with a logo
 * input that uploads a picture or takes a pasted URL. The form's values pass through
 * applicationSchema before the save mutation gets them, which then either submits a new
 * application or updates the given one. A logo is uploaded as soon as it is picked, but its URL is
 * just a form value until the form is saved. Saving invalidates the developer's apps list.
 */
import { Upload, X } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import type { AuthUser } from '@/foundation/users/auth-user'
import type { ConnectApplication } from '@/services/connect/records'
import { AppLogo } from '@/shared/connect/app-logo'
import { ScopeChecklist } from '@/shared/connect/scope-checklist'
import { editedFields } from '@/shared/forms/edited-fields'
import { ControlField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { useFileChooser } from '@/ui/use-file-chooser'
import {
  type ApplicationFields,
  applicationSchema,
  DEVELOPER_APP_COUNTRIES,
  DEVELOPER_APP_FORM_DEFAULTS,
  formOf,
} from './application-form'
import {
  APPS_KEY,
  submitConnectApplication,
  updateMyConnectApplication,
  uploadDeveloperAppLogo,
} from './apps-service'

/**
 * The first option's empty value matches the form's default country, and the schema stores it as
 * null.
 */
const COUNTRY_OPTIONS = [
  { value: '', label: 'Select country…' },
  ...DEVELOPER_APP_COUNTRIES.map((name) => ({ value: name, label: name })),
]

interface LogoInputProps {
  /**
   * Undefined while the application is new, since it has no stored row yet.
   */
  applicationId: string | undefined
  value: string
  /**
   * Receives both typed text and the URL of a finished upload, so the two share one form field and
   * the later one wins.
   */
  onValueChange: (url: string) => void
}

/**
 * Controlled by the form for the URL, with local state just for the picture shown during an
 * upload.
 */
function LogoInput({ applicationId, value, onValueChange }: LogoInputProps) {
  const [preview, setPreview] = useState<string>()
  const upload = useAppMutation({
    // A new application's logo is filed under 'new-' and the time in milliseconds, not under the
    // id that the panel generates for the submission.
    mutationFn: (file: File) => uploadDeveloperAppLogo(applicationId ?? `new-${Date.now()}`, file),
    errorToast: 'Logo upload failed',
    // Reached when the upload succeeds; after a failure the form keeps its former URL.
    onSuccess: (url) => onValueChange(url),
  })
  // The object URL shows the picked picture at once, without waiting for the server. It keeps the
  // file in memory until revoked, which happens when the upload settles, on success and failure
  // alike. Revoking sooner could leave the preview without an image.
  const { choose, chooser } = useFileChooser<null>('image/*', (file) => {
    const url = URL.createObjectURL(file)
    setPreview(url)
    upload.mutate(file, { onSettled: () => URL.revokeObjectURL(url) })
  })
  // The preview counts only while the upload is pending; afterwards the logo follows the form
  // value again. So the revoked URL left in state isn't shown, and a failed upload falls back to
  // the earlier logo.
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-3">
        <AppLogo url={upload.isPending ? preview : value} className="size-14" />
        <div>
          <Button size="sm" icon={<Upload />} busy={upload.isPending} onClick={() => choose(null)}>
            {upload.isPending ? 'Uploading…' : 'Upload image'}
          </Button>
          <p className="mt-1 text-ink-faint text-xs">Or paste a URL below. JPEG/PNG/WebP, max 5 MB.</p>
        </div>
      </div>
      <Input
        type="url"
        placeholder="https://yourapp.example/logo.png"
        value={value}
        onValueChange={onValueChange}
      />
      {chooser}
    </div>
  )
}

interface ApplicationPanelProps {
  user: AuthUser
  /** Null for a new application. */
  editing: ConnectApplication | null
  /**
   * Runs for the close icon and the Cancel button, and is also handed to the save mutation.
   */
  onClose: () => void
}

export function ApplicationPanel({ user, editing, onClose }: ApplicationPanelProps) {
  // Passing the function itself makes React call it once, so the id stays the same for as long as
  // the panel is mounted. If a first submission was stored but its answer got lost, a second try
  // carries the same id and updates that row. An id made per submission would file a second
  // application.
  const [id] = useState(newId)
  const save = useAppMutation({
    // An edit passes the parsed fields and the stored application through editedFields to get its
    // patch. A new application adds the generated id and the applicant's identity, with '' where
    // the user has no email.
    mutationFn: (fields: ApplicationFields) =>
      editing
        ? updateMyConnectApplication(editing.id, editedFields(fields, editing))
        : submitConnectApplication({
            ...fields,
            id,
            applicant_user_id: user.id,
            applicant_email: user.email ?? '',
          }),
    invalidates: [APPS_KEY],
    successToast: editing
      ? 'Application updated'
      : {
          variant: 'success',
          title: 'Application submitted',
          description: "We'll review it and get back to you.",
        },
    errorToast: 'Failed to save',
    onClose,
  })
  // The defaults are form text, not the stored row: formOf replaces nulls and joins the redirect
  // URIs first. Submitting goes through mutateAsync, whose promise lets the form follow the save
  // until it settles.
  const form = useZodForm({
    schema: applicationSchema,
    defaultValues: editing ? formOf(editing) : DEVELOPER_APP_FORM_DEFAULTS,
    onSubmit: save.mutateAsync,
  })
  const submitLabel = editing ? 'Save Changes' : 'Submit Application'
  // The logo and scope controls aren't plain inputs, so ControlField hands them their form
  // bindings through a render function. LogoInput also needs the application's id, which is passed
  // beside those bindings.
  return (
    <Card
      title={editing ? 'Edit Application' : 'New Application'}
      actions={<IconButton label="Close" icon={<X />} onClick={onClose} />}
    >
      <Form form={form}>
        <ControlField form={form} name="logo_url" label="App Logo">
          {(control) => <LogoInput {...control} applicationId={editing?.id} />}
        </ControlField>
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField
            form={form}
            name="app_name"
            label="App Name"
            required
            autoFocus
            placeholder="My Storefront Builder"
          />
          <TextField
            form={form}
            name="website"
            label="Website"
            type="url"
            placeholder="https://yourapp.example"
          />
          <TextareaField
            form={form}
            name="description"
            label="Description"
            rows={2}
            className="sm:col-span-2"
            placeholder="What does your app do?"
          />
          <SelectField form={form} name="country" label="Country" options={COUNTRY_OPTIONS} />
          <TextField form={form} name="address" label="Address" placeholder="123 Main St, City" />
        </div>
        <TextareaField
          form={form}
          name="redirect_uris"
          label="Redirect URIs"
          required
          rows={3}
          inputClassName="font-mono"
          placeholder={'https://yourapp.example/callback\nhttp://localhost:3000/callback'}
          hint="One URI per line. Must be HTTPS in production."
        />
        <TextField
          form={form}
          name="webhook_url"
          label={
            <>
              Webhook URL <span className="font-normal text-ink-faint">(optional)</span>
            </>
          }
          type="url"
          inputClassName="font-mono"
          placeholder="https://yourapp.example/webhooks/merovant"
          hint="If set, a signed webhook subscription is created automatically each time a merchant connects your app — no manual setup. Your app receives its signing secret in the token-exchange response."
        />
        <ControlField form={form} name="requested_scopes" label="Requested Permissions" required>
          {(control) => <ScopeChecklist {...control} />}
        </ControlField>
        <div className="flex gap-2">
          <Button type="submit" variant="primary" busy={form.isSubmitting}>
            {form.isSubmitting ? 'Saving…' : submitLabel}
          </Button>
          <Button onClick={onClose}>Cancel</Button>
        </div>
      </Form>
    </Card>
  )
}
