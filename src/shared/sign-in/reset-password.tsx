/*
 * Lets somebody who followed a recovery link set a new password. It first reads the address that
 * the link belongs to, then shows the form, and after a successful save moves on to `signInPath`.
 * The query tells whether the link works, while the mutation holds the outcome of saving; the
 * notice above the fields is chosen from both.
 */
import { useQuery } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { type ComponentType, type ReactNode, useEffect } from 'react'
import { useNavigate } from 'react-router'
import * as z from 'zod'
import { readRecoveryEmail, resetPassword } from '@/foundation/auth/password-service'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'

import { Form } from '@/shared/forms/form'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { NewPasswordFields } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'

/**
 * How long the success message stays before the page changes.
 */
const TIME_TO_READ_MS = 2000

const INVALID_LINK = (
  <>
    Your reset link is invalid or has expired. Please{' '}
    <AuthLink to="/forgot-password" className="text-inherit underline">
      request a new one
    </AuthLink>
    .
  </>
)

const schema = z.object({ password: z.string(), confirmation: z.string() })

// Validated here, not in the schema: every failure is shown in the one notice above the fields.
async function savePassword({ password, confirmation }: z.output<typeof schema>) {
  // Checked in this order so that an empty field gets its own message instead of being called a
  // mismatch.
  if (!password || !confirmation) throw new Error('Please enter and confirm your new password.')
  if (password !== confirmation) throw new Error('Passwords do not match.')
  // A failure that is returned and not thrown has to become an error here, or `isSuccess` would
  // send people on to sign in with an unchanged password.
  const { success, error } = await resetPassword(password)
  if (!success) throw new Error(error || 'Failed to reset password.')
}

interface ResetPasswordProps {
  /** The page around the form. */
  Page: ComponentType<{ subtitle: string; children: ReactNode }>
  /** Where to go on to with the new password. */
  signInPath: string
}

/** What a password recovery link opens. */
export function ResetPassword({ Page, signInPath }: ResetPasswordProps) {
  const navigate = useNavigate()
  // The address is read once while the page is open, since the data never goes stale. With
  // `gcTime` 0 it is dropped on leaving, so a later link does not meet the earlier answer.
  const { data: email, isPending } = useQuery({
    queryKey: ['recovery-session'],
    queryFn: readRecoveryEmail,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })
  const reset = useAppMutation({ mutationFn: savePassword, errorToast: false })
  const form = useZodForm({
    schema,
    defaultValues: { password: '', confirmation: '' },
    onSubmit: reset.mutateAsync,
  })
  const isChanged = reset.isSuccess

  useEffect(() => {
    if (!isChanged) return
    const timer = setTimeout(() => navigate(signInPath), TIME_TO_READ_MS)
    // Leaving the page within the two seconds cancels the timer; otherwise it would still pull the
    // person to the sign-in page.
    return () => clearTimeout(timer)
  }, [isChanged, navigate, signInPath])

  // Without this wait the missing address would briefly show a working link as invalid.
  if (isPending) {
    return (
      <Page subtitle="Preparing your reset session…">
        <p role="status" className="text-ink-soft">
          Preparing reset session…
        </p>
      </Page>
    )
  }
  // Without an address the link counts as invalid, but only until the first submit. From then on
  // the mutation speaks: its error if it failed, and no error while it runs or after it succeeded,
  // when the success notice must stand alone.
  const shownError = email || !reset.isIdle ? reset.error?.message : INVALID_LINK
  return (
    <Page subtitle="Enter your new password below.">
      <Form form={form} className="gap-5">
        {shownError && <AuthNotice>{shownError}</AuthNotice>}
        <div aria-live="polite" className="contents">
          {isChanged && (
            <AuthNotice tone="success">
              Your password has been reset successfully. You can now log in with your new password.
            </AuthNotice>
          )}
        </div>
        {email && (
          <p className="text-ink-soft text-sm">
            The new password is for <strong className="font-semibold">{email}</strong>.
          </p>
        )}
        <NewPasswordFields
          form={formPart(form)}
          label="New password"
          repeatPlaceholder="Re-enter your new password"
          leading={<Lock aria-hidden="true" />}
          required
        />
        <AuthButton loading={reset.isPending}>
          {reset.isPending ? 'Updating password…' : 'Update password'}
        </AuthButton>
      </Form>
    </Page>
  )
}
