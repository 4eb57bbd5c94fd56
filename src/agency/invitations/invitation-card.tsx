import { queryOptions, useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { BrandingContext, useBranding } from '@/foundation/deployment/use-branding'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { confirmedEmailQuery } from '@/shared/sign-in/confirmed-email'
import { HaveAccount } from '@/shared/sign-in/have-account'

/** Accepting never changes the password of an account that is in use, whatever was typed. */
export const PASSWORD_HINT = 'If you already have an account, its password stays as it is.'

const invitationNameQuery = (token: string) =>
  queryOptions({
    queryKey: ['agency-invitation', token],
    queryFn: async () => unwrap(await backendClient.rpc('agency_invitation_name', { p_token: token })),
    retry: false,
  })

/** The link's token, and the brand name that the page shows: the inviting agency's, wherever the page is served. */
export function useInvitation() {
  const { branding, isAgency } = useBranding()
  const [params] = useSearchParams()
  const token = params.get('token') ?? ''
  const { data: inviter, isLoading } = useQuery({ ...invitationNameQuery(token), enabled: token !== '' })
  const brandName = inviter || (isAgency && branding.brand_name) || PRODUCT_NAME
  return { token, brandName, isLoading }
}

/** The address of the account that somebody is signed in to, if it is proven: then the account joins as it is. */
export function useOwnAccount(): string | null {
  const { user } = useAuth()
  const { data: confirmedEmail } = useQuery(confirmedEmailQuery(user?.id))
  return user && confirmedEmail !== null ? user.email : null
}

/** Before an agency is live its host has no brand: the page takes the name from the invitation. */
function Branded({ name, children }: { name: string; children: ReactNode }) {
  const state = useBranding()
  if (state.isAgency || name === PRODUCT_NAME) return children
  const branding = { ...state.branding, is_agency: true, brand_name: name, logo_url: null }
  return <BrandingContext value={{ branding, isAgency: true, ready: true }}>{children}</BrandingContext>
}

interface Props {
  eyebrow: string
  title: string
  subtitle: string
  /** What to say once the invitation is accepted; false until then. */
  done: string | false
  /** Where it goes on then. That page asks to sign in if need be. */
  nextPath: string
  children: ReactNode
}

/** The three states of an invitation page: a link without a token, the form, and done. */
export function InvitationCard(props: Props) {
  const { brandName, isLoading } = useInvitation()
  if (isLoading) return null
  return (
    <Branded name={brandName}>
      <Card {...props} />
    </Branded>
  )
}

function Card({ eyebrow, title, subtitle, done, nextPath, children }: Props) {
  const { token, brandName } = useInvitation()
  const ownAccount = useOwnAccount()
  const { pathname, search } = useLocation()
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
        <AuthButton type="button" onClick={() => window.location.assign(nextPath)}>
          {ownAccount ? 'Continue' : 'Sign in'}
        </AuthButton>
      </AuthLayout>
    )
  return (
    <AuthLayout
      {...frame}
      title={title}
      subtitle={subtitle}
      footer={<HaveAccount signInPath={`/login?redirect=${encodeURIComponent(pathname + search)}`} />}
    >
      {children}
    </AuthLayout>
  )
}
