/*
 * Lets an operator approve a developer's application by settling the client's ID slug and the
 * scopes it may use. The form starts from what the application asked for, and submitting hands the
 * values to a mutation that approves it by its id. The mutation also carries the toasts, the
 * review key to invalidate and the closing callback.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { filterSlug, slugify } from '@/foundation/text/slug'
import { CONNECT_SCOPE_KEY_TYPES } from '@/services/connect/protocol'
import type { ConnectApplication } from '@/services/connect/records'
import { ControlField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { type Approval, approveConnectApplication, REVIEW_KEY } from './review-service'

/** The documented scopes. Other requested ones are approved as they are, and can be removed from the client later. */
const DEVELOPER_CLIENT_SCOPES = CONNECT_SCOPE_KEY_TYPES.map(({ scope }) => scope)

/**
 * The slug must start and end with a letter or digit, though hyphens may repeat inside: 'my-app'
 * and 'my--app' pass, '-app' and 'app-' fail. An empty scope list passes here; the disabled submit
 * button is what holds it back.
 */
const schema = z.object({
  clientIdSlug: requiredText('Client ID slug is required').regex(
    /^[a-z0-9]+(-+[a-z0-9]+)*$/,
    'Slug must be lowercase letters and numbers, with hyphens only between them',
  ),
  allowedScopes: z.array(z.string()),
})

export function ApproveDialog({
  application,
  onClose,
}: {
  application: ConnectApplication
  onClose: () => void
}) {
  const approve = useAppMutation({
    mutationFn: (approval: Approval) => approveConnectApplication(application.id, approval),
    invalidates: [REVIEW_KEY],
    successToast: {
      variant: 'success',
      title: 'Application approved',
      description: 'The developer will see their client secret in the Developer Portal.',
    },
    errorToast: 'Approval failed',
    onClose,
  })
  // The defaults are only a proposal: the slug is derived from the app's name and the scopes are
  // those requested. Passing mutateAsync gives the form a promise that settles with the request.
  const form = useZodForm({
    schema,
    defaultValues: {
      clientIdSlug: slugify(application.app_name),
      allowedScopes: application.requested_scopes,
    },
    onSubmit: approve.mutateAsync,
  })
  // Watching the scopes re-renders the dialog on each toggle, so the submit button follows the
  // selection. The slug is filtered while typing, and the schema still checks the finished text.
  return (
    <FormDialog
      form={form}
      title={`Approve: ${application.app_name}`}
      submitLabel="Approve & Generate Secret"
      pendingLabel="Approving…"
      submitDisabled={form.watch('allowedScopes').length === 0}
      onClose={onClose}
    >
      <ControlField
        form={form}
        name="clientIdSlug"
        label="Client ID slug"
        required
        hint="Lowercase letters, numbers and hyphens only. This is permanent and used in all authorize URLs."
      >
        {({ value, onValueChange }) => (
          <Input
            className="font-mono"
            placeholder="my-app"
            value={value}
            onValueChange={(text) => onValueChange(filterSlug(text))}
          />
        )}
      </ControlField>
      <ControlField
        form={form}
        name="allowedScopes"
        label="Approved scopes"
        hint="Adjust what this client is actually allowed to request. Remove any scopes you're not granting."
      >
        {({ value, onValueChange }) => (
          <div className="flex flex-wrap gap-1.5">
            {DEVELOPER_CLIENT_SCOPES.map((scope) => {
              // The form's value is the only record of what is selected. Scopes without a button
              // here stay in it untouched and count towards the selection.
              const isOn = value.includes(scope)
              // Each click passes on a new array instead of changing the old one. From [a, b],
              // clicking b gives [a], and clicking it again appends it.
              return (
                <Button
                  key={scope}
                  size="sm"
                  aria-pressed={isOn}
                  className={cn('font-mono text-xs', isOn && 'border-brand-600 bg-brand-50 text-brand-700')}
                  onClick={() =>
                    onValueChange(isOn ? value.filter((one) => one !== scope) : [...value, scope])
                  }
                >
                  {scope}
                </Button>
              )
            })}
          </div>
        )}
      </ControlField>
      <p className="text-ink-soft text-xs">Developer requested: {application.requested_scopes.join(', ')}</p>
      <Notice>
        A client secret will be generated automatically. The developer will see it once in their Developer
        Portal and can rotate it at any time.
      </Notice>
    </FormDialog>
  )
}
