/*
 * Covers the page with a full-size dialog that asks the person whose session ended for their
 * password, and passes it to `signInAgain`. A refusal is caught and kept as text in local state,
 * so the dialog stays up for another try. Closing the dialog and the second button both run
 * `leaveExpired`. The hidden e-mail input is there for password managers, which need a username
 * beside the password to find the right entry.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { ControlField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { PasswordInput } from '@/shared/sign-in/password-input'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'

const schema = z.object({ password: requiredText('Password is required') })

/** Covers the page whose session has ended elsewhere, with all that was typed there. */
export default function SignInAgain() {
  const { user, signInAgain, leaveExpired } = useAuth()
  const [failure, setFailure] = useState('')
  const form = useZodForm({
    schema,
    defaultValues: { password: '' },
    // The old notice goes before the new attempt starts, so it can't be taken for its result. A
    // rejection is turned into text here and goes no further, so the form sees the submit as
    // finished either way.
    onSubmit: async ({ password }) => {
      setFailure('')
      await signInAgain(password).catch((error) => setFailure(getErrorMessage(error, 'Login failed')))
    },
  })
  return (
    <Dialog
      size="full"
      ignoresEscape
      title="Session expired"
      description="Sign in again to go on where you were. What you had typed is still there."
      closeLabel="Leave this page"
      onClose={leaveExpired}
    >
      <Form form={form} className="mx-auto max-w-sm pt-6">
        {failure && <Notice tone="danger">{failure}</Notice>}
        <input type="email" autoComplete="username" value={user?.email ?? ''} readOnly hidden />
        <p className="text-sm">
          Signed out: <strong>{user?.email}</strong>
        </p>
        <ControlField form={form} name="password" label="Password">
          {(control) => <PasswordInput {...control} autoComplete="current-password" />}
        </ControlField>
        <Button type="submit" variant="primary" busy={form.isSubmitting}>
          Sign in
        </Button>
        <Button variant="ghost" onClick={leaveExpired}>
          Sign in as someone else
        </Button>
      </Form>
    </Dialog>
  )
}
