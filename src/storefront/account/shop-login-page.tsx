/*
 * Signs a shopper in or creates an account, using one form that switches between the two modes.
 * The mode is the form value `isSignUp`, so validation, texts and visible fields all follow one
 * flag. A submit passes the schema, goes through the mutation to signInShopper and, on success,
 * leads to the requested path or the account. A failure stays on the page as a notice above the
 * fields.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { requestedPath } from '@/shared/navigation/landing'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { TEXT_LINK } from '../frame/shop-styles'
import { useShopTitle } from '../frame/use-shop-title'
import { signInSchema, signInShopper } from './shopper-sign-in'
import { SignInFrame } from './sign-in-frame'

/**
 * While one mode is active, the foot of the page shows the other's `invitation` and `submit`. Each
 * invitation therefore leads into its own mode: this one appears under the sign-up form.
 */
const SIGN_IN = {
  title: 'Welcome Back',
  subtitle: 'Sign in to access your curated collection',
  submit: 'Sign In',
  failure: 'Failed to login. Please check your credentials.',
  invitation: 'Already have an account? ',
}
const SIGN_UP = {
  title: 'Create Account',
  subtitle: 'Join us to unlock exclusive features',
  submit: 'Create Account',
  failure: 'Failed to create account. Please try again.',
  invitation: 'New to our platform? ',
}

export default function ShopLoginPage() {
  const navigate = useNavigate()
  const [parameters] = useSearchParams()
  const [isPasswordShown, setPasswordShown] = useState(false)
  // The notice in the form shows the error, so the toast is turned off.
  const signIn = useAppMutation({ mutationFn: signInShopper, errorToast: false })
  // The name and phone are part of the values even while their fields are hidden. The schema asks
  // for a name only when `isSignUp` is set.
  const form = useZodForm({
    schema: signInSchema,
    defaultValues: { isSignUp: false, fullName: '', phone: '', email: '', password: '' },
    // Returning the mutation's promise lets the form follow the attempt to its end rather than
    // finish at once.
    onSubmit: (values) =>
      signIn.mutateAsync(values, {
        // The parameter arrives decoded, so `%2Faccount%3Ftab%3Dorders` is read as
        // `/account?tab=orders`. If `requestedPath` yields nothing, the account page opens.
        // `replace` takes the login out of the history, so Back doesn't lead to it again.
        onSuccess: () => navigate(requestedPath(parameters.get('redirect')) ?? '/account', { replace: true }),
      }),
  })
  // Watching the value renders the page again on a switch, which updates the texts, the fields and
  // the title together.
  const isSignUp = form.watch('isSignUp')
  const [mode, other] = isSignUp ? [SIGN_UP, SIGN_IN] : [SIGN_IN, SIGN_UP]
  useShopTitle(mode.submit)

  // The notice and the field errors belong to the mode being left, so both go. Only `isSignUp` is
  // set, so an email and password already typed stay in place.
  function switchMode() {
    signIn.reset()
    form.clearErrors()
    form.setValue('isSignUp', !isSignUp)
  }

  // Spread into each text field, so that all of them lock together during a submit. `as const`
  // keeps `size` the literal `lg` instead of a plain string.
  const field = { form, size: 'lg', readOnly: form.isSubmitting } as const
  // The password's `autoComplete` follows the mode: browsers and password managers offer a saved
  // password for `current-password` and can suggest a fresh one for `new-password`.
  return (
    <SignInFrame title={mode.title} subtitle={mode.subtitle}>
      <Form form={form} className="gap-5">
        {signIn.isError && <Notice tone="danger">{getErrorMessage(signIn.error, mode.failure)}</Notice>}
        {isSignUp && (
          <>
            <TextField
              {...field}
              name="fullName"
              label="Full Name"
              autoComplete="name"
              placeholder="Amani Wanjiku"
            />
            <TextField
              {...field}
              name="phone"
              label="Phone (Optional)"
              type="tel"
              autoComplete="tel"
              placeholder="+254 7..."
            />
          </>
        )}
        <TextField
          {...field}
          name="email"
          label="Email Address"
          type="email"
          autoComplete="email"
          placeholder="you@example.com"
        />
        <TextField
          {...field}
          name="password"
          label="Password"
          type={isPasswordShown ? 'text' : 'password'}
          autoComplete={isSignUp ? 'new-password' : 'current-password'}
          autoCapitalize="none"
          spellCheck={false}
          placeholder="••••••••"
          trailing={
            <IconButton
              label={isPasswordShown ? 'Hide password' : 'Show password'}
              icon={isPasswordShown ? <EyeOff /> : <Eye />}
              className="-mr-2"
              disabled={form.isSubmitting}
              onClick={() => setPasswordShown(!isPasswordShown)}
            />
          }
        />
        {!isSignUp && (
          <Link
            to="/forgot-password"
            state={{ email: form.watch('email') }}
            className={cn(TEXT_LINK, '-mt-2 self-end text-sm')}
          >
            Forgot your password?
          </Link>
        )}
        <Button type="submit" variant="primary" size="lg" busy={form.isSubmitting}>
          {mode.submit}
        </Button>
      </Form>
      <p className="my-6 flex items-center gap-3 text-ink-soft text-sm before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
        Or continue with
      </p>
      <Link to="/products" className={buttonStyles({ size: 'lg', className: 'w-full' })}>
        Continue as Guest
      </Link>
      <p className="mt-6 text-center text-ink-soft text-sm">
        {other.invitation}
        <button
          type="button"
          disabled={form.isSubmitting}
          onClick={switchMode}
          className="focus-ring tap-around relative rounded-sm font-medium text-brand-700 hover:underline"
        >
          {other.submit}
        </button>
      </p>
    </SignInFrame>
  )
}
