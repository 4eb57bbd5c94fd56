/*
 * Asks for a reason and unlocks one generator account. The form trims the reason and hands it to
 * the mutation, which sends it with the id of the user given in the props. Success invalidates the
 * generator's queries, so the roster behind the dialog is read again and shows the new state.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextareaField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import type { QuarroUser } from './quarro-answers'
import { QUARRO_KEY, unlockQuarroUser } from './quarro-service'

/**
 * Trims what is sent; submitDisabled trims in the same way, so a reason of spaces alone leaves the
 * button disabled.
 */
const schema = z.object({ reason: z.string().trim() })

export function UnlockDialog({ user, onClose }: { user: QuarroUser; onClose: () => void }) {
  const unlock = useAppMutation({
    mutationFn: ({ reason }: z.infer<typeof schema>) => unlockQuarroUser(user.id, reason),
    invalidates: [QUARRO_KEY],
    successToast: { title: 'Account unlocked', description: `${user.email} can sign in again.` },
    // The description falls back to a general sentence when the error's message is empty.
    errorToast: (error) => ({
      title: 'Could not unlock the account',
      description: error.message || 'Quarro rejected the request.',
    }),
    onClose,
  })
  const form = useZodForm({ schema, defaultValues: { reason: '' }, onSubmit: unlock.mutateAsync })
  return (
    <FormDialog
      form={form}
      title="Unlock this account"
      description={`${user.email} is locked out after ${user.failedLoginAttempts} failed sign-in attempts. Unlocking lets them sign in again and does not change whether the account is suspended.`}
      submitLabel="Unlock account"
      pendingLabel="Unlocking…"
      submitDisabled={!form.watch('reason').trim()}
      onClose={onClose}
    >
      <TextareaField
        form={form}
        name="reason"
        label="Why are you unlocking it?"
        placeholder="e.g. Confirmed identity with the merchant by phone"
        hint="Recorded in the audit trail here and in Quarro."
        rows={3}
        autoFocus
      />
    </FormDialog>
  )
}
