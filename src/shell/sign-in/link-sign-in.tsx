import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { forgetLinkSession, type LinkSession, readLinkSession } from '@/foundation/auth/link-session'
import { readLinkEmail, signInByLink } from '@/foundation/auth/password-service'
import { backendClient } from '@/foundation/backend/backend-client'
import { appQueryClient } from '@/foundation/backend/query-client'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { ConfirmDialog } from '@/ui/confirm-dialog'

/** The address of the account that the link opens, and that of whoever is signed in here. */
async function readAddresses(link: LinkSession) {
  const [own, { data }] = await Promise.all([readLinkEmail(link), backendClient.auth.getSession()])
  return { own, present: data.session?.user.email }
}

function Question({ link }: { link: LinkSession }) {
  const [isOpen, setOpen] = useState(true)
  const { data: { own, present } = {} } = useQuery({
    queryKey: ['link-session'],
    queryFn: () => readAddresses(link),
    staleTime: Number.POSITIVE_INFINITY,
  })
  const signIn = useAppMutation({
    mutationFn: signInByLink,
    errorToast: 'Login failed',
    // Loaded anew: nothing of the last person may stay on the page.
    onSuccess: () => window.location.replace(link.path),
    onError: () => setOpen(false),
  })

  function settle(agreed: boolean) {
    if (!signIn.isIdle) return
    forgetLinkSession()
    if (agreed) signIn.mutate(link)
    else setOpen(false)
  }

  if (!isOpen || !own || own === present) return null
  return (
    <ConfirmDialog
      request={{
        title: `Sign in as ${own}?`,
        message: present
          ? `The link that you opened is for this account. You are signed in as ${present}, and would be signed out. Go on only if the account is yours.`
          : 'The link that you opened is for this account. Go on only if it is yours.',
        confirmLabel: 'Sign in',
        cancelLabel: present ? 'Stay signed in' : 'Not now',
      }}
      onSettle={settle}
    />
  )
}

// Its own: another person's session empties the page's, and the question would close before they are signed in.
const queryClient = new QueryClient({ defaultOptions: appQueryClient.getDefaultOptions() })

/** Asks before a mailed link signs this browser in: the account may be the sender's. */
export default function LinkSignIn() {
  const [link] = useState(readLinkSession)
  return <QueryClientProvider client={queryClient}>{link && <Question link={link} />}</QueryClientProvider>
}
