/*
 * Lets the recipient of a mail end that kind of mail from a link, and take it back. The link's
 * `kind` picks the edge function and its `token` goes along in the request. Nothing is sent on
 * opening the page, only on a click. Two mutations, one for ending and one for resuming, hold the
 * state, and `outcome` derives from them which message is shown.
 */
import { CircleCheck, Mail, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link, useSearchParams } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'
import { AuthBrand } from '@/shared/sign-in/auth-brand'
import { AuthCard } from '@/shared/sign-in/auth-card'
import { AuthPage } from '@/shared/sign-in/auth-page'
import { useLandingFonts } from '@/site/frame/use-landing-fonts'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'

/** Which edge function ends the mails of each kind. */
const UNSUBSCRIBE_FUNCTIONS = new Map([['onboarding', 'notifications-onboarding-unsubscribe']])

/**
 * In characters. A token of 19 is refused without a request, one of 20 goes to the server, which
 * has the last word.
 */
const SHORTEST_TOKEN = 20

/** Why the link can't be used, without asking the server. */
function flawOf(kind: string, token: string): string {
  // The kind has to be known before `unsubscribe` runs, because it is looked up there without a
  // further check and an unknown one would put 'undefined' into the address.
  if (!UNSUBSCRIBE_FUNCTIONS.has(kind)) return 'This unsubscribe link is not recognized.'
  return token.length < SHORTEST_TOKEN ? 'This unsubscribe link is invalid or incomplete.' : ''
}

/** Ends the mails, or lets them go on if `again`. */
async function unsubscribe(kind: string, token: string, again = false) {
  // Spreading `false` adds nothing, so `again` appears in the query only when mails are to resume.
  // `URLSearchParams` also escapes the token.
  const query = new URLSearchParams({ token, format: 'json', ...(again && { again: 'true' }) })
  const address = `${settings.backendUrl}/functions/v1/${UNSUBSCRIBE_FUNCTIONS.get(kind)}?${query}`
  // Sent without a session: the link alone identifies the recipient.
  const headers = { apikey: settings.anonKey, Accept: 'application/json' }
  // Catches only a request that got no response. The reader sees this general text, and the
  // original error is kept as its cause.
  const response = await fetchFromServer(address, { headers }).catch((cause: unknown) => {
    throw new Error('Something went wrong. Please try again in a moment.', { cause })
  })
  // `fetch` doesn't reject on a status such as 404 or 500, so it is turned into an error here.
  // Otherwise the page would report success.
  if (!response.ok)
    throw new Error(
      'We could not process your request. The link may have expired — please try again from a recent email.',
    )
}

function Outcome({ icon, title, children }: { icon: ReactNode; title: string; children: ReactNode }) {
  return (
    <>
      {icon}
      <h1 className="mt-4 font-semibold text-ink text-xl tracking-tight">{title}</h1>
      <div className="mt-2 text-pretty text-[0.9375rem] text-ink-soft leading-6">{children}</div>
    </>
  )
}

/**
 * Shared by both good outcomes, unsubscribed and subscribed again.
 */
const DONE = <CircleCheck aria-hidden="true" className="size-12 stroke-[1.5] text-success" />

/** Where the last link of mails leads that people may decline. It asks first, since mail scanners open links too. */
export default function UnsubscribePage() {
  const platform = usePlatformDisplayName()
  const [parameters] = useSearchParams()
  // With `||` a blank `kind` falls back to 'onboarding' just as a missing one does. A missing
  // token becomes '', which `flawOf` refuses as too short.
  const kind = parameters.get('kind')?.trim() || 'onboarding'
  const token = parameters.get('token')?.trim() ?? ''
  // No toast, because the page itself shows the failure in place of the question.
  const ending = useAppMutation({ mutationFn: () => unsubscribe(kind, token), errorToast: false })
  // Success resets `ending`, whose success is tested first in `outcome`; without that the page
  // would go on saying "You're unsubscribed". If resuming fails, that view rightly stays, with its
  // button, and a toast tells of the failure.
  const resuming = useAppMutation({
    mutationFn: () => unsubscribe(kind, token, true),
    errorToast: 'Could not send them again',
    onSuccess: ending.reset,
  })
  // A flawed link is refused before anything can be sent. The text is then shown without a retry
  // button, since that appears only after a failed request and trying again couldn't mend the
  // link.
  const failure = flawOf(kind, token) || ending.error?.message
  useLandingFonts()
  useDocumentTitle(`Unsubscribe · ${platform}`)

  // The order of the tests matters: a failure comes before all else, then the end of the mails,
  // then their return. The question is what remains when nothing has been done yet or the request
  // is still running, in which case its button is busy.
  const outcome = () => {
    if (failure)
      return (
        <Outcome
          icon={<TriangleAlert aria-hidden="true" className="size-12 stroke-[1.5] text-danger" />}
          title="We couldn't complete that"
        >
          <p>{failure}</p>
          {ending.isError && (
            <Button className="mt-4" busy={ending.isPending} onClick={() => ending.mutate()}>
              Try again
            </Button>
          )}
        </Outcome>
      )
    if (ending.isSuccess)
      return (
        <Outcome icon={DONE} title="You're unsubscribed">
          <p>You have been unsubscribed. You will no longer receive these emails.</p>
          <p className="mt-3 text-ink-faint text-sm">Changed your mind?</p>
          <Button className="mt-2" busy={resuming.isPending} onClick={() => resuming.mutate()}>
            Send me these emails again
          </Button>
        </Outcome>
      )
    if (resuming.isSuccess)
      return (
        <Outcome icon={DONE} title="You're subscribed again">
          <p>You will receive these emails as before.</p>
        </Outcome>
      )
    return (
      <Outcome
        icon={<Mail aria-hidden="true" className="size-12 stroke-[1.5] text-ink-faint" />}
        title="Unsubscribe from these emails?"
      >
        <Button className="mt-4" variant="primary" busy={ending.isPending} onClick={() => ending.mutate()}>
          Unsubscribe
        </Button>
      </Outcome>
    )
  }
  // The `role="status"` element stays mounted while its content changes, so screen readers
  // announce each new outcome.
  return (
    <AuthPage>
      <AuthCard className="flex flex-col items-center text-center">
        <AuthBrand className="h-9" />
        <div role="status" className="mt-8 flex flex-col items-center">
          {outcome()}
        </div>
        <Link to="/" className={cn(buttonStyles({ size: 'lg' }), 'mt-8 w-full')}>
          {`Return to ${platform}`}
        </Link>
      </AuthCard>
    </AuthPage>
  )
}
