import { useQuery } from '@tanstack/react-query'
import { CircleCheck, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link, useLocation, useSearchParams } from 'react-router'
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
import { Spinner } from '@/ui/spinner'

/** Which edge function ends the mails of each kind. */
const UNSUBSCRIBE_FUNCTIONS = new Map([['onboarding', 'notifications-onboarding-unsubscribe']])

const SHORTEST_TOKEN = 20

const RESUMED = 'resumed'

/** What went wrong, or nothing when the mails have ended, or go on if `again`. */
async function unsubscribe(kind: string, token: string, again = false): Promise<string> {
  const name = UNSUBSCRIBE_FUNCTIONS.get(kind)
  if (!name) return 'This unsubscribe link is not recognized.'
  if (token.length < SHORTEST_TOKEN) return 'This unsubscribe link is invalid or incomplete.'
  const query = new URLSearchParams({ token, format: 'json', ...(again && { again: 'true' }) })
  try {
    // Sent without a session: the link alone identifies the recipient.
    const { ok } = await fetchFromServer(`${settings.backendUrl}/functions/v1/${name}?${query}`, {
      headers: { apikey: settings.anonKey, Accept: 'application/json' },
    })
    if (ok) return ''
    return 'We could not process your request. The link may have expired — please try again from a recent email.'
  } catch {
    return 'Something went wrong. Please try again in a moment.'
  }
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

/** Where the last link of mails leads that people may decline. */
export default function UnsubscribePage() {
  const platform = usePlatformDisplayName()
  const [parameters, setParameters] = useSearchParams()
  // Kept in the browser's history, so that a reload doesn't unsubscribe again.
  const isResumed = useLocation().state === RESUMED
  const kind = parameters.get('kind')?.trim() || 'onboarding'
  const token = parameters.get('token')?.trim() ?? ''
  const { data: failure } = useQuery({
    queryKey: ['unsubscribe', kind, token],
    queryFn: () => unsubscribe(kind, token),
    staleTime: Number.POSITIVE_INFINITY,
    enabled: !isResumed,
  })
  const resume = useAppMutation({
    mutationFn: async () => {
      const refusal = await unsubscribe(kind, token, true)
      if (refusal) throw new Error(refusal)
      setParameters(parameters, { replace: true, state: RESUMED })
    },
    errorToast: 'Could not send them again',
  })
  useLandingFonts()
  useDocumentTitle(`Unsubscribe · ${platform}`)
  return (
    <AuthPage>
      <AuthCard className="flex flex-col items-center text-center">
        <AuthBrand className="h-9" />
        <div role="status" className="mt-8 flex flex-col items-center">
          {failure === undefined && !isResumed && (
            <>
              <Spinner className="size-7 text-brand-600" />
              <p className="mt-4 text-ink-soft">Processing your request…</p>
            </>
          )}
          {isResumed && (
            <Outcome
              icon={<CircleCheck aria-hidden="true" className="size-12 stroke-[1.5] text-success" />}
              title="You're subscribed again"
            >
              <p>You will receive these emails as before.</p>
            </Outcome>
          )}
          {failure === '' && !isResumed && (
            <Outcome
              icon={<CircleCheck aria-hidden="true" className="size-12 stroke-[1.5] text-success" />}
              title="You're unsubscribed"
            >
              <p>You have been unsubscribed. You will no longer receive these emails.</p>
              <p className="mt-3 text-ink-faint text-sm">Changed your mind?</p>
              <Button className="mt-2" busy={resume.isPending} onClick={() => resume.mutate()}>
                Send me these emails again
              </Button>
            </Outcome>
          )}
          {failure && (
            <Outcome
              icon={<TriangleAlert aria-hidden="true" className="size-12 stroke-[1.5] text-danger" />}
              title="We couldn't complete that"
            >
              <p>{failure}</p>
            </Outcome>
          )}
        </div>
        <Link to="/" className={cn(buttonStyles({ size: 'lg' }), 'mt-8 w-full')}>
          {`Return to ${platform}`}
        </Link>
      </AuthCard>
    </AuthPage>
  )
}
