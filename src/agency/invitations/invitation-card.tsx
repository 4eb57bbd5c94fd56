import { CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { useSearchParams } from 'react-router'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { useBranding } from '@/foundation/deployment/use-branding'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'

/** Accepting never changes the password of an account that is in use, whatever was typed. */
export const PASSWORD_HINT = 'If you already have an account, its password stays as it is.'

/** The link's token, and the brand name that the page shows. */
export function useInvitation() {
  const { branding, isAgency } = useBranding()
  const [params] = useSearchParams()
  return { token: params.get('token') ?? '', brandName: (isAgency && branding.brand_name) || PRODUCT_NAME }
}

interface Props {
  eyebrow: string
  title: string
  subtitle: string
  /** What to say once the invitation is accepted; false until then. */
  done: string | false
  signInPath?: string
  children: ReactNode
}

/** The three states of an invitation page: a link without a token, the form, and done. */
export function InvitationCard({ eyebrow, title, subtitle, done, signInPath = '/login', children }: Props) {
  const { token, brandName } = useInvitation()
  const frame = { eyebrow, documentTitle: `Invitation · ${brandName}` }
  if (!token)
    return (
      <AuthLayout
        {...frame}
        title="This invitation link is incomplete"
        subtitle="This invitation link is missing its token. Please use the link from your invitation email."
      />
    )
  if (done)
    return (
      <AuthLayout {...frame} title="You're all set!">
        <p role="status" className="mb-6 flex gap-3 text-ink-soft">
          <CircleCheck aria-hidden="true" className="size-6 shrink-0 text-success" />
          {done}
        </p>
        {/* A full page load, so that nothing read before joining stays cached. */}
        <AuthButton type="button" onClick={() => window.location.assign(signInPath)}>
          Sign in
        </AuthButton>
      </AuthLayout>
    )
  return (
    <AuthLayout {...frame} title={title} subtitle={subtitle}>
      {children}
    </AuthLayout>
  )
}
