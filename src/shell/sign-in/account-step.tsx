/*
 * Draws the part of store registration that asks who the owner is: name, email, password and
 * consent to the terms. Every input is bound to the form object that the caller passes in, so
 * values, errors and submission live there and nothing is kept here. Two flags choose what is
 * shown: isExisting changes the hints to speak of an existing password and drops the confirmation,
 * while isSignedIn removes the password field and changes the email hint.
 */
import { ArrowRight } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { CheckboxField, ControlField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { PasswordInput } from '@/shared/sign-in/password-input'
import type { Account } from './registration'
import { StepHeading } from './step-heading'

/**
 * The text is typed as a plain string, so a link can't wrap further markup. With noreferrer, the
 * opened tab gets neither the address of this page nor a handle on its window.
 */
function LegalLink({ href, children }: { href: string; children: string }) {
  return (
    // Its own tab, so that nothing typed is lost.
    <a
      href={href}
      target="_blank"
      rel="noreferrer"
      className="focus-ring rounded-sm font-medium text-brand-600 underline underline-offset-2"
    >
      {children}
    </a>
  )
}

/**
 * The flags are read separately. The confirmation field looks at isExisting alone, so a signed-in
 * account must come with both flags true for both password fields to go.
 */
export interface AccountStepProps {
  /**
   * The name given to a field below is its key in this form, which can differ from the name on the
   * input: confirmPassword is the key, confirm-password the name that the browser sees.
   */
  form: ZodForm<Account, Account>
  /** The address has an account already. */
  isExisting: boolean
  /** The account is the one that is signed in, which needs no password. */
  isSignedIn: boolean
}

/** Who opens the store. */
export function AccountStep({ form, isExisting, isSignedIn }: AccountStepProps) {
  const platform = usePlatformDisplayName()
  // A hint gives way to an error on the same field. With isExisting true and an email error
  // present, the hint expression ends as false and nothing is drawn; once the error is gone, the
  // hint is back. The signed-in hint is the exception, as it is chosen before errors are looked
  // at.
  const { errors } = form.formState
  return (
    <Form form={form} className="gap-5">
      <StepHeading text="Tell us about yourself">Personal Information</StepHeading>
      <TextField
        form={form}
        name="name"
        label="Full Name"
        required
        size="lg"
        autoComplete="name"
        placeholder="Enter your full name"
      />
      <TextField
        form={form}
        name="email"
        label="Email Address"
        required
        type="email"
        size="lg"
        autoComplete="email"
        placeholder="Enter your email address"
        hint={
          isSignedIn
            ? 'You are signed in with this account. The new store will belong to it.'
            : isExisting &&
              !errors.email && (
                <>
                  {`This email is already registered with ${platform}. Enter your `}
                  <strong className="font-semibold">existing password</strong>
                  {" below to create a new store under this account. If you don't remember it, use "}
                  <strong className="font-semibold">Forgot Password</strong> on the login page.
                </>
              )
        }
      />
      {!isSignedIn && (
        <ControlField
          form={form}
          name="password"
          label="Password"
          required
          hint={
            !errors.password &&
            (isExisting
              ? `We will not change your password. This is only used to verify your existing ${platform} account so we can attach the new store to it.`
              : 'Use at least 8 characters.')
          }
        >
          {(control) => (
            <PasswordInput
              {...control}
              name="password"
              autoComplete={isExisting ? 'current-password' : 'new-password'}
              placeholder={
                isExisting ? `Enter your existing ${platform} password` : 'Choose a secure password'
              }
            />
          )}
        </ControlField>
      )}
      {!isExisting && (
        <ControlField form={form} name="confirmPassword" label="Confirm Password" required>
          {(control) => (
            <PasswordInput
              {...control}
              name="confirm-password"
              autoComplete="new-password"
              placeholder="Confirm your password"
            />
          )}
        </ControlField>
      )}
      <CheckboxField
        form={form}
        name="terms"
        inputClassName="flex rounded-lg border border-line p-3.5 has-aria-invalid:border-danger"
        label={
          <>
            I agree to the <LegalLink href="/terms">Terms of Service</LegalLink> and{' '}
            <LegalLink href="/privacy">Privacy Policy</LegalLink>.
          </>
        }
      />
      <AuthButton>
        Continue to Store Setup
        <ArrowRight aria-hidden="true" />
      </AuthButton>
    </Form>
  )
}
