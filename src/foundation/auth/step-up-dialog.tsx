import { Mail, ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

/** An action that requires step-up verification with an emailed code. */
export interface StepUpRequest {
  /** The kind of change; the code is asked for with the action "send_" and this. */
  scope: string
  /** Completes the sentence "You are about to …". */
  actionLabel: string
  /** The edge function that mails the code. */
  sender?: string
  agencyId?: string | null
}

/** Mails the code to the signed-in person. Rejections are expected here, so they aren't logged. */
async function sendCode({ scope, sender = 'super-admin-otp', agencyId = null }: StepUpRequest) {
  const { data } = await backendClient.auth.getUser()
  const email = data.user?.email
  if (!email) throw new Error('No email address is on file for this account.')
  const body = { action: `send_${scope}`, email, agency_id: agencyId }
  await invokeEdgeFunction(sender, body, { skipLog: true })
}

export interface StepUpDialogProps {
  request: StepUpRequest
  /** Called once, with the code or with null on cancel. */
  onFinish: (code: string | null) => void
}

export function StepUpDialog({ request, onFinish }: StepUpDialogProps) {
  const [code, setCode] = useState('')
  const send = useAppMutation({ mutationFn: sendCode, errorToast: false })
  const { isPending: sending, isSuccess: sent } = send
  const error = send.isError && getEdgeErrorMessage(send.error, 'Could not send the code.')

  const typedCode = code.trim()
  const ready = sent && typedCode.length >= 4
  return (
    <Dialog
      onClose={() => onFinish(null)}
      onSubmit={() => ready && onFinish(typedCode)}
      size="sm"
      title={
        <span className="flex items-center gap-2">
          <ShieldCheck className="size-5 text-brand-600" aria-hidden="true" />
          Confirm this change
        </span>
      }
      description={
        <>
          You are about to <strong className="font-semibold text-ink">{request.actionLabel}</strong>. Confirm
          with a code sent to your email address.
        </>
      }
      footer={
        <>
          <Button onClick={() => onFinish(null)}>Cancel</Button>
          <Button type="submit" variant="primary" disabled={!ready}>
            Confirm
          </Button>
        </>
      }
    >
      {sent ? (
        <Field label="Enter the code from your email" hint="The code expires in 10 minutes and works once.">
          <Input
            value={code}
            onValueChange={setCode}
            placeholder="6-digit code"
            inputMode="numeric"
            autoComplete="one-time-code"
            autoFocus
          />
        </Field>
      ) : (
        <>
          <Button icon={<Mail />} busy={sending} onClick={() => send.mutate(request)}>
            {sending ? 'Sending…' : 'Send code'}
          </Button>
          {error && (
            <p role="alert" className="mt-2 text-danger-ink text-sm">
              {error}
            </p>
          )}
        </>
      )}
    </Dialog>
  )
}
