/*
 * Draws the personal part of a store registration from values and errors that the caller owns.
 * Each keystroke or tick goes out through change, and the new value shows only when the caller
 * passes it back in form. The existing flag switches hints, placeholders and autofill to a
 * password that is already in use, and drops the confirmation. Submission goes straight to the
 * caller, which does the checking and returns its findings in errors.
 */
import { ArrowRight } from 'lucide-react'
import type { FormEvent } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { PasswordInput } from '@/shared/sign-in/password-input'
import { Checkbox } from '@/ui/checkbox'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import type { Registration, RegistrationErrors } from './registration'
import { StepHeading } from './step-heading'

export interface StepProps {
  /**
   * Plain values, not a form library's object; the inputs are controlled by them.
   */
  form: Registration
  /**
   * One text for each field that failed. A field without an entry counts as valid, and its hint
   * may be shown.
   */
  errors: RegistrationErrors
  /**
   * Receives only what has changed, such as { name: 'Ada' }. The caller has to merge it into the
   * rest, or the other fields would lose their values.
   */
  change: (changes: Partial<Registration>) => void
  /** The address is that of the account that is signed in. */
  existing: boolean
  /**
   * Gets the browser's own event. Nothing here calls preventDefault, so the handler must, or the
   * page would load anew and drop what was typed.
   */
  onSubmit: (event: FormEvent<HTMLFormElement>) => void
}

/**
 * The link sits inside the checkbox label, and noreferrer keeps the opened tab from reaching back
 * to this window.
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

/** Who opens the store. */
export function DetailsStep({ form, errors, change, existing, onSubmit }: StepProps) {
  // Names the platform in the hints and the placeholder for an existing account, so that people
  // know which password is meant.
  const platform = usePlatformDisplayName()
  // With noValidate the browser doesn't stop a malformed email with its own bubble, and the
  // messages come from errors alone. While existing is true the confirmation isn't drawn, so the
  // caller's checks can't demand it. The terms error is written out by hand: the checkbox refers
  // to terms-error only while that paragraph is there, and role="alert" has it read out when it
  // appears.
  return (
    <form noValidate onSubmit={onSubmit} className="flex flex-col gap-5">
      <StepHeading text="Tell us about yourself">Personal Information</StepHeading>
      <Field label="Full Name" required error={errors.name}>
        <Input
          size="lg"
          name="name"
          autoComplete="name"
          placeholder="Enter your full name"
          value={form.name}
          onValueChange={(name) => change({ name })}
        />
      </Field>
      <Field
        label="Email Address"
        required
        error={errors.email}
        hint={
          existing && !errors.email ? (
            <>
              {`This email is already registered with ${platform}. Enter your `}
              <strong className="font-semibold">existing password</strong>
              {" below to create a new store under this account. If you don't remember it, use "}
              <strong className="font-semibold">Forgot Password</strong> on the login page.
            </>
          ) : undefined
        }
      >
        <Input
          type="email"
          size="lg"
          name="email"
          autoComplete="email"
          placeholder="Enter your email address"
          value={form.email}
          onValueChange={(email) => change({ email })}
        />
      </Field>
      <Field
        label="Password"
        required
        error={errors.password}
        hint={
          errors.password
            ? undefined
            : existing
              ? `We will not change your password. This is only used to verify your existing ${platform} account so we can attach the new store to it.`
              : 'Use at least 8 characters.'
        }
      >
        <PasswordInput
          name="password"
          autoComplete={existing ? 'current-password' : 'new-password'}
          placeholder={existing ? `Enter your existing ${platform} password` : 'Choose a secure password'}
          value={form.password}
          onValueChange={(password) => change({ password })}
        />
      </Field>
      {!existing && (
        <Field label="Confirm Password" required error={errors.confirmPassword}>
          <PasswordInput
            name="confirm-password"
            autoComplete="new-password"
            placeholder="Confirm your password"
            value={form.confirmPassword}
            onValueChange={(confirmPassword) => change({ confirmPassword })}
          />
        </Field>
      )}
      <div>
        <Checkbox
          className="flex rounded-lg border border-line p-3.5 has-aria-invalid:border-danger"
          checked={form.terms}
          onCheckedChange={(terms) => change({ terms })}
          aria-invalid={errors.terms ? true : undefined}
          aria-describedby={errors.terms && 'terms-error'}
          label={
            <>
              I agree to the <LegalLink href="/terms">Terms of Service</LegalLink> and{' '}
              <LegalLink href="/privacy">Privacy Policy</LegalLink>.
            </>
          }
        />
        {errors.terms && (
          <p id="terms-error" role="alert" className="mt-1.5 text-danger-ink text-xs">
            {errors.terms}
          </p>
        )}
      </div>
      <AuthButton>
        Continue to Store Setup
        <ArrowRight aria-hidden="true" />
      </AuthButton>
    </form>
  )
}
