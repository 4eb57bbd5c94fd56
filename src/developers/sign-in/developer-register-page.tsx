/*
 * Creates a developer account and signs the person in with the same credentials. The form
 * validates first, then one mutation runs both steps, so the button stays busy throughout and a
 * failure of either step appears in the notice above the fields. The submit handler does not
 * navigate: the redirect follows from the session state, which also sends away visitors who arrive
 * signed in.
 */
import { Lock, Mail, User } from 'lucide-react'
import { Navigate } from 'react-router'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { PasswordField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { HaveAccount } from '@/shared/sign-in/have-account'
import { REGISTRATION_FAILED, signUpDeveloper } from '../account-service'
import { emailField, passwordField } from './account-fields'

const schema = z
  .object({
    name: requiredText('Full name is required'),
    email: emailField.trim().toLowerCase(),
    password: passwordField.min(8, 'Password must be at least 8 characters'),
    confirmPassword: z.string().min(1, 'Please confirm your password'),
  })
  .refine(({ password, confirmPassword }) => password === confirmPassword, {
    path: ['confirmPassword'],
    message: 'Passwords do not match',
  })

/**
 * The constant assertion keeps each name a literal type, so it can be matched with a field of the
 * form. The names also end up in the control ids, as in developer-confirmPassword.
 */
const PASSWORDS = [
  { name: 'password', label: 'Password', placeholder: 'At least 8 characters' },
  { name: 'confirmPassword', label: 'Confirm Password', placeholder: 'Re-enter your password' },
] as const

export default function DeveloperRegisterPage() {
  const { login, isInitialized, isAuthenticated } = useAuth()
  // The order is fixed, as login needs the account that the sign-up creates; if the sign-up fails,
  // login is not tried. The confirmation is dropped here, having done its work in the schema. The
  // toast is off because the page shows the error itself.
  const register = useAppMutation({
    mutationFn: async ({ name, email, password }: z.output<typeof schema>) => {
      await signUpDeveloper(name, email, password)
      await login({ email, password })
    },
    errorToast: false,
  })
  // Passing mutateAsync rather than mutate gives the form a promise that settles only after both
  // steps.
  const form = useZodForm({
    schema,
    defaultValues: { name: '', email: '', password: '', confirmPassword: '' },
    onSubmit: register.mutateAsync,
  })
  // Also the way out after a successful registration: login changes the session, and the next
  // render ends here. It has to stay below the hooks, because React needs the same hooks to run at
  // each render.
  if (isInitialized && isAuthenticated) return <Navigate replace to={developerPortalPath('apps')} />

  return (
    <AuthLayout
      eyebrow="Developer portal"
      title="Create your developer account"
      subtitle="Apply for access to the Login with MV developer program."
      documentTitle="Developer registration · Merovant"
      width={560}
      footer={<HaveAccount signInPath={developerPortalPath('login')} />}
    >
      <Form form={form} className="gap-5">
        {register.error && <AuthNotice>{getErrorMessage(register.error, REGISTRATION_FAILED)}</AuthNotice>}
        <TextField
          form={form}
          name="name"
          label="Full Name"
          controlId="developer-name"
          size="lg"
          autoComplete="name"
          placeholder="Your full name"
          leading={<User aria-hidden="true" />}
        />
        <TextField
          form={form}
          name="email"
          label="Email Address"
          controlId="developer-email"
          type="email"
          size="lg"
          autoComplete="email"
          placeholder="you@example.com"
          leading={<Mail aria-hidden="true" />}
        />
        {PASSWORDS.map(({ name, label, placeholder }) => (
          <PasswordField
            key={name}
            form={form}
            name={name}
            label={label}
            controlId={`developer-${name}`}
            autoComplete="new-password"
            placeholder={placeholder}
            leading={<Lock aria-hidden="true" />}
          />
        ))}
        <p className="rounded-lg bg-info-surface px-3.5 py-3 text-brand-700 text-sm">
          After registering, ask the Merovant team for access to the portal. There you can apply for an OAuth
          client, which the team reviews.
        </p>
        <AuthButton loading={register.isPending}>
          {register.isPending ? 'Creating account…' : 'Create developer account'}
        </AuthButton>
      </Form>
    </AuthLayout>
  )
}
