/*
 * Shows an app's signing secret to someone who arrives with a token in the page address. The token
 * goes to revealAppSecret when the button is clicked, and the answer stays in the mutation's
 * state, from which the title and the copy field are drawn. Nothing here stores the secret
 * elsewhere, so leaving the page drops it.
 */
import { useSearchParams } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { CopyField } from '../copy-field'
import { FailureNotice } from '../failure-notice'
import { revealAppSecret } from './apps-service'

/** Waits for a click, so that a mail scanner opening the link doesn't use it up. */
export default function AppSecretPage() {
  const [params] = useSearchParams()
  // A mutation rather than a query, since a query would by default run on mount and could run
  // again by itself, while the link works once. The toast is off because FailureNotice shows the
  // error in place.
  const reveal = useAppMutation({
    mutationFn: () => revealAppSecret(params.get('token') ?? ''),
    errorToast: false,
  })
  // Success swaps the button for the secret, so the page offers no second call with a used token.
  // After a failure the data is still undefined, so the button stays beside the error and can be
  // pressed again.
  return (
    <AuthLayout
      eyebrow="Apps"
      documentTitle="Signing secret"
      title={reveal.data?.name ?? 'Your app’s signing secret'}
      subtitle="This link shows the secret once. Store it on your servers."
    >
      {reveal.data ? (
        <CopyField
          label="Signing secret"
          value={reveal.data.secret}
          hint="Every request carries the header x-brellix-signature: t=TIME,v1=SIGNATURE. The signature is the HMAC-SHA256 of the time, a full stop and the body, under this secret."
        />
      ) : (
        <div className="flex flex-col gap-5">
          <FailureNotice error={reveal.error} fallback="Could not load the secret." />
          <AuthButton type="button" loading={reveal.isPending} onClick={() => reveal.mutate()}>
            Show the secret
          </AuthButton>
        </div>
      )}
    </AuthLayout>
  )
}
