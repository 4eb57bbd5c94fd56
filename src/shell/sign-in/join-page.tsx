/*
 * Lets somebody accept a store invitation with the token from its link. The page asks the backend
 * whether the token has been used, and asks for a name and password unless the visitor is signed
 * in to an account that has one. Password problems and backend refusals alike end up as the error
 * of one mutation, shown in a single notice. What is drawn is decided in a fixed order: missing
 * token, success, loading, used invitation, and last the form.
 */
import { queryOptions, useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { useSearchParams } from 'react-router'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { backendClient } from '@/foundation/backend/backend-client'
import { isNetworkError } from '@/foundation/backend/backend-errors'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { NewPasswordFields, YourNameField } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout, type AuthLayoutProps } from '@/shared/sign-in/auth-layout'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { confirmedEmailQuery } from '@/shared/sign-in/confirmed-email'
import { HaveAccount } from '@/shared/sign-in/have-account'
import { isUsedInvitation, UsedInvitation } from '@/shared/sign-in/used-invitation'

/** The message for each rejection, by a marker in the backend's error; the first match wins. */
const REFUSALS: [marker: string, text: string][] = [
  [
    'invitation_email_mismatch',
    'This invitation was issued to a different email address. Sign in as the invited account, then open the link again. If it has none yet, sign out below.',
  ],
  [
    'account_exists_sign_in',
    'You already have an account with this address. Sign in first, then open this link again.',
  ],
  ['already_accepted', 'This invitation has already been used.'],
  ['revoked', 'This invitation was withdrawn. Ask your manager to send a new one.'],
  ['expired', 'This invitation has expired. Ask your manager to send a new one.'],
  [
    'name_taken',
    'Somebody at this store already has this name. Add something to yours, so that sales and refunds tell you apart.',
  ],
  ['already_in_progress', 'This invitation is already being accepted. Wait a moment and try again.'],
]

/**
 * Turns a failure into a text for the visitor. Connection trouble is sorted out first, as it calls
 * for another try and not for a new invitation. Otherwise the backend's message is searched for a
 * marker: one that contains "revoked" gives the text about a withdrawn invitation, and one without
 * a known marker gives the general text at the end.
 */
function explain(error: unknown): string {
  if (isNetworkError(error))
    return 'There was no answer from the server. Check your connection and try again.'
  const message = getEdgeErrorMessage(error, '')
  const refusal = REFUSALS.find(([marker]) => message.includes(marker))
  return refusal?.[1] ?? 'We could not accept this invitation. Please ask your manager to resend it.'
}

/**
 * The token is part of the key, so each link has its own answer. Without a token no request is
 * made. A failed check isn't repeated: isUsed then stays undefined and the form is shown, leaving
 * the verdict to the acceptance itself.
 */
const usedInvitationQuery = (token: string) =>
  queryOptions({
    queryKey: ['used-invitation', token],
    queryFn: async () => unwrap(await backendClient.rpc('is_used_invitation', { p_token: token })),
    enabled: token !== '',
    retry: false,
  })

async function acceptInvitation(token: string, name: string, password: string) {
  try {
    return await invokeEdgeFunction<{ store_id: string }>(
      'user-invitations',
      { action: 'accept', token, name, password },
      { skipLog: true },
    )
  } catch (cause) {
    // The notice prints the message as it stands, so it is replaced by a readable one here; the
    // first error is kept as the cause.
    throw new Error(explain(cause), { cause })
  }
}

/**
 * The name loses its outer spaces, so " Ada " arrives as "Ada", while passwords stay as typed.
 * Empty values pass, which the case without visible fields relies on.
 */
const schema = z.object({ name: z.string().trim(), password: z.string(), confirmation: z.string() })

// Not in the schema: every failure is shown in the one notice above the fields.
function checkPasswords(password: string, confirmation: string): string {
  // An empty text means that nothing is wrong. Length is checked before equality, so seven
  // characters typed the same way twice are still refused for being too short.
  if (!password) return 'Please choose a password.'
  if (password.length < 8) return 'Please use at least 8 characters.'
  return password === confirmation ? '' : 'Those passwords do not match.'
}

/**
 * Shared by Card and by UsedInvitation, which is drawn without Card, so that both carry the same
 * heading and tab title.
 */
function useFrame() {
  const name = usePlatformDisplayName()
  return { eyebrow: 'Invitation', documentTitle: `Invitation · ${name}` }
}

/**
 * The props come last, so a caller can replace a value of the frame.
 */
function Card(props: AuthLayoutProps) {
  return <AuthLayout {...useFrame()} {...props} />
}

/** Where the link in a store's invitation leads. */
export default function JoinPage() {
  const { user } = useAuth()
  const frame = useFrame()
  const [parameters] = useSearchParams()
  const token = parameters.get('token') ?? ''
  const { data: isUsed, isLoading } = useQuery(usedInvitationQuery(token))
  // Only null turns hasPassword off for somebody signed in. While there is no answer yet the value
  // is undefined, which leaves it on.
  const { data: confirmedEmail } = useQuery(confirmedEmailQuery(user?.id))
  // The invitation proves the address of an account that was opened without proof, and gives it a password anew.
  const hasPassword = user !== null && confirmedEmail !== null
  const accept = useAppMutation({
    mutationFn: async ({ name, password, confirmation }: z.output<typeof schema>) => {
      // Somebody with a password sees no fields, so there is nothing to check, and the empty
      // defaults are sent.
      const problem = hasPassword ? '' : checkPasswords(password, confirmation)
      // Thrown inside the mutation so that it becomes accept.error and nothing is sent.
      if (problem) throw new Error(problem)
      return acceptInvitation(token, name, password)
    },
    errorToast: false,
  })
  const form = useZodForm({
    schema,
    defaultValues: { name: '', password: '', confirmation: '' },
    onSubmit: accept.mutateAsync,
  })

  // Stands below the hooks, since React needs them to run in the same order at each render.
  if (!token) {
    return (
      <Card
        title="This invitation link is incomplete"
        subtitle="This link is missing its invitation code. Please open the link from your invitation email."
        footer={<HaveAccount />}
      />
    )
  }
  // Comes before the check for a used invitation: once accepted, the token is used, and a later
  // refetch could otherwise put that page in place of this one.
  if (accept.isSuccess) {
    return (
      <Card title="You're all set!">
        <div className="flex flex-col items-center gap-6 text-center">
          <CircleCheck aria-hidden="true" className="size-14 stroke-[1.5] text-success" />
          <p className="text-base text-ink-soft">
            {hasPassword
              ? 'You now work at this store too.'
              : 'Your account is ready. Sign in to get started.'}
          </p>
          {/* Somebody who has other stores would land in one of those. */}
          <AuthButton
            type="button"
            onClick={() =>
              window.location.assign(
                hasPassword ? `/dashboard-redirect?store=${accept.data.store_id}` : '/login',
              )
            }
          >
            {hasPassword ? 'Continue' : 'Sign in'}
          </AuthButton>
        </div>
      </Card>
    )
  }
  // Stays blank during the first check, so that the form doesn't flash up for an invitation that
  // was used.
  if (isLoading) return null
  // Covers both ways to find out: the check on arrival, and a refusal when the invitation was used
  // after the page had loaded.
  if (isUsed || isUsedInvitation(accept.error))
    return <UsedInvitation {...frame} nextPath="/dashboard-redirect" />
  // The sign-in link leads back here. The inner address is encoded so that it stays one value:
  // token abc gives /login?redirect=%2Fjoin%3Ftoken%3Dabc.
  return (
    <Card
      title="Accept your invitation"
      subtitle={
        hasPassword
          ? `You join with the account that you are signed in to: ${user.email}`
          : 'Choose a password to finish setting up your account.'
      }
      footer={<HaveAccount signInPath={`/login?redirect=${encodeURIComponent(`/join?token=${token}`)}`} />}
    >
      {/* A form for the sake of password managers; only the button sends it. */}
      <form className="flex flex-col gap-5">
        {accept.isError && <AuthNotice>{accept.error.message}</AuthNotice>}
        {!hasPassword && (
          <>
            <YourNameField form={formPart(form)} placeholder="Amina Otieno" />
            <NewPasswordFields form={formPart(form)} repeatPlaceholder="Repeat your password" />
            <p className="text-ink-faint text-sm">
              Your account is created under the address this invitation was sent to, and you join with the
              role your manager chose.
            </p>
          </>
        )}
        <AuthButton type="button" loading={accept.isPending} onClick={form.submit}>
          {accept.isPending ? 'Setting up…' : 'Accept invitation'}
        </AuthButton>
      </form>
    </Card>
  )
}
