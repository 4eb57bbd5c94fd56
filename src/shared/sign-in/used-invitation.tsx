import { useAuth } from '@/foundation/auth/use-auth'
import { AuthButton } from './auth-button'
import { AuthLayout, type AuthLayoutProps } from './auth-layout'

/** Whether an invitation was refused as used, perhaps by an attempt whose answer got lost. */
export const isUsedInvitation = (failure: Error | null): boolean =>
  failure?.message.includes('already been used') ?? false

/** In place of the form of a used invitation, whose mail is where some look for the way in for weeks. */
export function UsedInvitation({
  nextPath,
  ...frame
}: Pick<AuthLayoutProps, 'eyebrow' | 'documentTitle'> & {
  /** A page that asks to sign in if need be. */
  nextPath: string
}) {
  const { user } = useAuth()
  return (
    <AuthLayout {...frame} title="This invitation has already been used">
      <AuthButton type="button" onClick={() => window.location.assign(nextPath)}>
        {user ? 'Continue' : 'Sign in'}
      </AuthButton>
    </AuthLayout>
  )
}
