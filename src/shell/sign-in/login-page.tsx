/*
 * Signs someone in by email and password and then sends them on to a page. Submitting runs `check`
 * first, and `login` is called only when it finds nothing. Field problems live in `errors`, while
 * a refused sign-in reaches the notice through `useSessionError`, so the two are cleared
 * separately. After a successful `login` the choice to stay signed in is applied, and
 * `destination` picks the next page.
 */
import { Lock, Mail } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { keepSession } from '@/foundation/runtime/brief-session'
import { looksLikeEmail } from '@/foundation/text/email'
import { readStoredUser } from '@/foundation/users/stored-user'
import { requestedPath } from '@/shared/navigation/landing'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { PasswordInput } from '@/shared/sign-in/password-input'
import { showErrors } from '@/shared/sign-in/show-errors'
import { useSessionError } from '@/shared/sign-in/use-session-error'
import { Checkbox } from '@/ui/checkbox'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

type Errors = Partial<Record<'email' | 'password', string>>

/**
 * Returns an empty object when both fields pass, which `submit` takes as leave to go on. The form
 * is `noValidate`, so the browser's own messages for `required` and `type="email"` don't appear
 * and these take their place.
 */
function check(email: string, password: string): Errors {
  const errors: Errors = {}
  // The empty case comes first, so that a blank field is called missing and not invalid.
  if (!email) errors.email = 'Email is required'
  else if (!looksLikeEmail(email)) errors.email = 'Invalid email address'
  if (!password) errors.password = 'Password is required'
  return errors
}

/** Where someone goes who has just signed in: to the page that they had asked for, else to their first one. */
function destination(redirect: string | null): string {
  const path = requestedPath(redirect)
  if (path) return path
  // Read from storage at call time, because anything `useAuth` returned belongs to the render
  // before `login`. The user must therefore be stored by the time `login` resolves. With no stored
  // user the role is undefined and the path is `/dashboard-redirect`.
  const role = readStoredUser()?.role
  return role === 'owner' || role === 'admin' ? '/dashboard' : '/dashboard-redirect'
}

// Plain state instead of `useZodForm`: zod and react-hook-form don't fit this page's bundle budget.
export default function LoginPage() {
  const { login, isLoading, clearError } = useAuth()
  const sessionError = useSessionError()
  const name = usePlatformDisplayName()
  const navigate = useNavigate()
  const [parameters] = useSearchParams()
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const [isKept, setKept] = useState(true)
  const [errors, setErrors] = useState<Errors>({})

  async function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const problems = check(email, password)
    // Runs even when `problems` is empty, which wipes the messages of the attempt before.
    // `currentTarget` has to be read before the first `await`, since it is only set while the
    // event is being dispatched.
    showErrors(event.currentTarget, () => setErrors(problems))
    if (Object.keys(problems).length > 0) return
    // Comes after the field check, so an earlier refusal stays visible until a new attempt is
    // really sent.
    clearError()
    try {
      await login({ email, password })
      // Reached only if `login` did not throw, so a failed attempt leaves this setting alone.
      keepSession(isKept)
      // `replace` takes the sign-in page out of the history, so Back doesn't return to it.
      navigate(destination(parameters.get('redirect')), { replace: true })
    } catch {
      // The session keeps the reason, and the notice shows it.
    }
  }

  return (
    <AuthLayout
      title="Welcome back"
      subtitle="Sign in to continue to your store."
      documentTitle="Sign in · Merovant"
      footer={
        <>
          {`New to ${name}? `}
          <AuthLink to="/register/owner">Create a store</AuthLink>
        </>
      }
    >
      <form noValidate onSubmit={submit} className="flex flex-col gap-5">
        {sessionError && <AuthNotice>{sessionError}</AuthNotice>}
        <Field label="Email" error={errors.email}>
          <Input
            type="email"
            name="email"
            size="lg"
            autoComplete="email"
            placeholder="you@yourshop.com"
            leading={<Mail aria-hidden="true" />}
            required
            value={email}
            onValueChange={(value) => {
              setEmail(value)
              // Drops only this field's message: `{ email, password }` becomes `{ password }`, and
              // the other one stays until its own field changes.
              setErrors(({ email: _, ...others }) => others)
            }}
          />
        </Field>
        <div className="relative">
          <Field label="Password" error={errors.password}>
            <PasswordInput
              name="password"
              autoComplete="current-password"
              placeholder="Enter your password"
              leading={<Lock aria-hidden="true" />}
              required
              value={password}
              onValueChange={(value) => {
                setPassword(value)
                setErrors(({ password: _, ...others }) => others)
              }}
            />
          </Field>
          {/* After the field, so that the Tab key leads from the address straight to the password. */}
          <AuthLink to="/forgot-password" state={{ email }} className="absolute top-0 right-0 text-sm">
            Forgot password?
          </AuthLink>
        </div>
        <Checkbox
          label="Keep me signed in"
          className="pointer-coarse:-my-3"
          checked={isKept}
          onCheckedChange={setKept}
        />
        <AuthButton loading={isLoading}>{isLoading ? 'Signing in…' : 'Sign in'}</AuthButton>
      </form>
    </AuthLayout>
  )
}
