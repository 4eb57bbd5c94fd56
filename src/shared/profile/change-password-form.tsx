/*
 * Lets the signed-in user change their password by giving the current one and typing the new one
 * twice. The schema compares the three fields, and only values that pass reach `savePassword`
 * through the mutation, which shows a toast for the outcome. While the user types, the watched
 * values drive the strength meter and the note that both entries match.
 */
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { validatePassword } from '@/foundation/users/password-rules'
import { PasswordField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { savePassword } from '@/shared/profile/profile-service'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'

/**
 * Keyed by the strength that `validatePassword` returns, so each strength needs its entry here.
 */
const BARS = { weak: 'w-1/3 bg-danger', medium: 'w-2/3 bg-warning', strong: 'w-full bg-success' }

/**
 * The fields accept any string, the empty one too; the checks sit in `superRefine` because they
 * compare fields with each other.
 */
const schema = z
  .object({ current: z.string(), next: z.string(), confirmation: z.string() })
  .superRefine(({ current, next, confirmation }, context) => {
    // The path puts the message at its own field rather than at the form as a whole.
    const refuse = (field: string, message: string) =>
      context.addIssue({ code: 'custom', path: [field], message })
    if (!current) refuse('current', 'Current password is required')
    // `next` gets one message at most: if both passwords are "abc", only the "different" one
    // appears, though "abc" is also too short. Seven characters are refused, eight pass.
    if (next === current) refuse('next', 'New password must be different from current password')
    else if (next.length < 8) refuse('next', 'Password must be at least 8 characters')
    if (confirmation !== next) refuse('confirmation', 'Passwords do not match')
  })

function StrengthMeter({ password }: { password: string }) {
  const { strength } = validatePassword(password)
  return (
    <div className="text-ink-soft text-xs">
      Password Strength: <b className="font-semibold text-ink">{strength.toUpperCase()}</b>
      <div className="mt-1 h-1.5 rounded-full bg-line-soft">
        <div className={cn('h-full rounded-full', BARS[strength])} />
      </div>
    </div>
  )
}

export function ChangePasswordForm() {
  const { user } = useAuth()
  const save = useAppMutation({
    // `confirmation` has done its work in the schema and isn't sent. Without a user id
    // `savePassword` throws, which ends in the error toast.
    mutationFn: ({ current, next }: z.infer<typeof schema>) => savePassword(user?.id, current, next),
    successToast: { variant: 'success', title: 'Success', description: 'Password changed successfully' },
    errorToast: 'Error',
  })
  const form = useZodForm({
    schema,
    defaultValues: { current: '', next: '', confirmation: '' },
    onSubmit: async (values) => {
      // A failed save throws here, so the reset is skipped and the entries stay for another try.
      // After a success all three fields are emptied.
      await save.mutateAsync(values)
      form.reset()
    },
  })
  // Watched so that the meter and the hint follow each keystroke. The hint also needs a non-empty
  // `confirmation`, or two blank fields would count as matching.
  const { next, confirmation } = form.watch()

  return (
    <Card title="Change Password" description="Update your password to keep your account secure">
      <div className="grid items-start gap-6 md:grid-cols-2">
        <Form form={form}>
          <PasswordField
            form={form}
            name="current"
            label="Current Password"
            size="md"
            placeholder="Enter current password"
            autoComplete="current-password"
          />
          <PasswordField
            form={form}
            name="next"
            label="New Password"
            hint="Must be at least 8 characters with uppercase, lowercase, and numbers"
            size="md"
            placeholder="Enter new password"
            autoComplete="new-password"
          />
          {next && <StrengthMeter password={next} />}
          <PasswordField
            form={form}
            name="confirmation"
            label="Confirm New Password"
            hint={
              confirmation &&
              confirmation === next && <span className="text-success-ink">Passwords match</span>
            }
            size="md"
            placeholder="Confirm new password"
            autoComplete="new-password"
          />
          <Button type="submit" variant="primary" className="self-start" busy={form.isSubmitting}>
            {form.isSubmitting ? 'Changing Password...' : 'Change Password'}
          </Button>
        </Form>
        <Notice title="Password Security Tips">
          <ul className="list-disc pl-4">
            <li>Use a unique password you don't use elsewhere</li>
            <li>Include a mix of letters, numbers, and symbols</li>
            <li>Avoid common words and personal information</li>
            <li>Consider using a password manager</li>
          </ul>
        </Notice>
      </div>
    </Card>
  )
}
