import { queryOptions, useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { BrandingContext, useBranding } from '@/foundation/deployment/use-branding'
import { PasswordField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { confirmedEmailQuery } from '@/shared/sign-in/confirmed-email'
import { HaveAccount } from '@/shared/sign-in/have-account'
import { isUsedInvitation, UsedInvitation } from '@/shared/sign-in/used-invitation'

/** Accepting never changes the password of an account that is in use, whatever was typed. */
export function InvitedPasswordField({ form }: { form: ZodForm<{ password: string }> }) {
  return (
    <PasswordField
      form={form}
      name="password"
      label="Password"
      autoComplete="new-password"
      placeholder="Create a password"
      hint="If you already have an account, its password stays as it is."
      required
    />
  )
}

const invitationQuery = (token: string) =>
  queryOptions({
    queryKey: ['agency-invitation', token],
    queryFn: async () => unwrap(await backendClient.rpc('describe_agency_invitation', { p_token: token })),
    retry: false,
  })

/** The link's token, and the brand name that the page shows: the inviting agency's, wherever the page is served. */
export function useInvitation() {
  const { branding, isAgency } = useBranding()
  const [params] = useSearchParams()
  const token = params.get('token') ?? ''
  const { data: invitation, isLoading } = useQuery({ ...invitationQuery(token), enabled: token !== '' })
  const brandName = invitation?.agency_name || (isAgency && branding.brand_name) || PRODUCT_NAME
  return { token, brandName, isUsed: invitation?.is_used === true, isLoading }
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

const signInTo = (path: string) => `/login?redirect=${encodeURIComponent(path)}`

interface Props {
  eyebrow: string
  title: string
  subtitle: string
  /** What to say once the invitation is accepted; false until then. */
  done: string | false
  /** Where it goes on then; a page that asks to sign in if need be. */
  nextPath: string
  /** Why it could not be accepted. */
  failure: Error | null
  /** Whether they are signed in to the account that joins. */
  isOwnAccount: boolean
  children: ReactNode
}

/** The states of an invitation page: a link without a token, a used one, the form, and done. */
export function InvitationCard(props: Props) {
  const { brandName, isLoading } = useInvitation()
  if (isLoading) return null
  return (
    <Branded name={brandName}>
      <Card {...props} />
    </Branded>
  )
}

function Card({ eyebrow, title, subtitle, done, nextPath, failure, isOwnAccount, children }: Props) {
  const { token, brandName, isUsed } = useInvitation()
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
        <AuthButton
          type="button"
          onClick={() => window.location.assign(isOwnAccount ? nextPath : signInTo(nextPath))}
        >
          {isOwnAccount ? 'Continue' : 'Sign in'}
        </AuthButton>
      </AuthLayout>
    )
  if (isUsed || isUsedInvitation(failure)) return <UsedInvitation {...frame} nextPath={nextPath} />
  return (
    <AuthLayout
      {...frame}
      title={title}
      subtitle={subtitle}
      footer={<HaveAccount signInPath={signInTo(pathname + search)} />}
    >
      {children}
    </AuthLayout>
  )
}
