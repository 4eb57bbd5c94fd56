/*
 * Opens an account for someone who wants to apply as a merchant, in two views. The form sends a
 * verification code to the address, and success stores the values in `account`, which switches the
 * view to `ConfirmStep`. Once the code is verified, `login` signs the person in with those same
 * values. Going back clears `account` and shows the form again.
 */
import { Mail } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { looksLikeEmail } from '@/foundation/text/email'
import { PasswordField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { YourNameField } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { HaveAccount } from '@/shared/sign-in/have-account'
import { AccountTaken } from './account-taken'
import { ConfirmStep } from './confirm-step'
import { type NewAccount, sendSignupVerificationCode } from './signup-code'

const schema = z.object({
  name: requiredText('Your name is required'),
  email: requiredText('Email is required').refine(looksLikeEmail, 'Invalid email address'),
  password: z.string().min(8, 'Password must be at least 8 characters'),
})

/**
 * The encoded `redirect` is `/marketplace/apply`. The sign-in page reads it, so people who already
 * have an account also end up at the application.
 */
const APPLICATION = '/login?redirect=%2Fmarketplace%2Fapply'

/**
 * Replaces registration on deployments where operators approve each merchant: opens the account with which the person
 * then applies to sell.
 */
export function RequestToJoinForm() {
  const { login } = useAuth()
  // Undefined means the form is shown. It holds the password in memory because `login` needs it
  // after the code is verified.
  const [account, setAccount] = useState<NewAccount>()
  // Outlives the switch back to the form, where the notice about the taken address appears. Empty
  // means no notice.
  const [takenEmail, setTakenEmail] = useState('')
  const send = useAppMutation({
    mutationFn: (values: NewAccount) => sendSignupVerificationCode(values),
    errorToast: false,
    // Takes the values that were actually sent with the code, so the confirmation step and the
    // later `login` use the same address and password. An older notice about a taken address is
    // cleared along with it.
    onSuccess: (_, values) => {
      setTakenEmail('')
      setAccount(values)
    },
  })
  const form = useZodForm({
    schema,
    defaultValues: { name: '', email: '', password: '' },
    // Returning the promise keeps `isSubmitting` true until the code is sent, which drives the
    // button's spinner and label.
    onSubmit: ({ name, email, password }) => send.mutateAsync({ email, password, joinsAs: name }),
  })
  return (
    <AuthLayout
      width={520}
      title="Request to join"
      subtitle="Open an account first. Then you tell us about your business, and we review your application."
      documentTitle="Request to join · Merovant"
      footer={<HaveAccount signInPath={APPLICATION} />}
    >
      {account ? (
        <ConfirmStep
          account={account}
          submitLabel="Verify & Continue"
          onBack={() => setAccount(undefined)}
          onTaken={() => {
            // Saved separately, because clearing `account` on the next line also takes its address
            // away.
            setTakenEmail(account.email)
            setAccount(undefined)
          }}
          // The page then leads to the application.
          onVerified={() => login(account)}
        />
      ) : (
        <Form form={form} className="gap-5">
          {send.error && <AuthNotice>{send.error.message}</AuthNotice>}
          {takenEmail && <AccountTaken email={takenEmail} signInPath={APPLICATION} />}
          <YourNameField form={formPart(form)} />
          <TextField
            form={form}
            name="email"
            label="Email"
            type="email"
            size="lg"
            autoComplete="email"
            placeholder="you@yourbusiness.com"
          />
          <PasswordField
            form={form}
            name="password"
            label="Password"
            hint="Use at least 8 characters."
            autoComplete="new-password"
          />
          <AuthButton loading={form.isSubmitting} icon={<Mail />}>
            {form.isSubmitting ? 'Sending code…' : 'Continue'}
          </AuthButton>
        </Form>
      )}
    </AuthLayout>
  )
}
