/*
 * Asks for an email address and grants the given kind of access to the user who has it. The
 * address is trimmed by the schema, passed to grantAccess, and the returned outcome picks both the
 * toast and whether the dialog closes.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import type { AccessKind } from './access-kinds'
import { ACCESS_KEY, grantAccess } from './access-service'

const schema = z.object({ email: z.string().trim() })

export function GrantDialog({ kind, onClose }: { kind: AccessKind; onClose: () => void }) {
  const grant = useAppMutation({
    mutationFn: (email: string) => grantAccess(email, kind.flag),
    invalidates: [ACCESS_KEY],
    errorToast: 'Grant failed',
    // An unknown user or an existing holder is a normal result, not an error, so it lands here and
    // not in errorToast, which is left for calls that throw.
    successToast: (outcome, email) => {
      if (outcome === 'held') return { title: `Already a ${kind.noun}`, description: email }
      if (outcome === 'granted')
        return {
          title: 'Granted',
          description: `${email} ${kind.granted} Let them know, as no email goes out.`,
          variant: 'success',
        }
      return {
        title: 'User not found',
        description: 'No user with that email in this Deployment.',
        variant: 'destructive',
      }
    },
    // Closes on granted alone; after held or unknown the dialog stays open so another address can
    // be tried.
    onSuccess: (outcome) => outcome === 'granted' && onClose(),
  })
  const form = useZodForm({
    schema,
    defaultValues: { email: '' },
    onSubmit: ({ email }) => grant.mutateAsync(email),
  })
  return (
    <FormDialog
      form={form}
      title={kind.grant}
      description={kind.grantHelp}
      submitLabel="Grant"
      pendingLabel="Granting…"
      submitDisabled={!form.watch('email').trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="email"
        label="Email"
        type="email"
        placeholder="name@company.com"
        autoFocus
      />
    </FormDialog>
  )
}
