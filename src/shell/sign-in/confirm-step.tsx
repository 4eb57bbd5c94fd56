import { ArrowLeft, Check, MailCheck } from 'lucide-react'
import type { FormEvent } from 'react'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { CODE_LENGTH } from './registration'

export interface ConfirmStepProps {
  email: string
  code: string
  onCodeChange: (code: string) => void
  error: string
  info: string
  busy: 'verifying' | 'creating' | 'resending' | null
  onSubmit: () => void
  onResend: () => void
  onBack: () => void
}

/** The code that was mailed to a new merchant. */
export function ConfirmStep(props: ConfirmStepProps) {
  const { email, code, onCodeChange, error, info, busy, onSubmit, onResend, onBack } = props
  const working = busy === 'verifying' || busy === 'creating'
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-5">
      <div className="flex flex-col items-center text-center">
        <span className="mb-4 grid size-12 place-items-center rounded-full bg-brand-600/10 text-brand-600">
          <MailCheck aria-hidden="true" />
        </span>
        <h2 className="font-semibold text-ink text-lg">Verify your email</h2>
        <p className="mt-1 text-ink-soft">
          We sent a 6-digit code to <span className="wrap-anywhere font-medium text-ink">{email}</span>
        </p>
        <div aria-live="polite" className="w-full">
          {info && (
            <div className="mt-5">
              <AuthNotice tone="success">{info}</AuthNotice>
            </div>
          )}
        </div>
      </div>
      <Field label="Verification Code" required error={error}>
        <Input
          size="lg"
          name="code"
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="••••••"
          className="h-14 text-center font-mono text-2xl tracking-[0.4em]"
          autoFocus
          value={code}
          onValueChange={(text) => onCodeChange(text.replace(/\D/g, '').slice(0, CODE_LENGTH))}
        />
      </Field>
      <AuthButton loading={working} disabled={code.length !== CODE_LENGTH} icon={<Check />}>
        {busy === 'creating' && 'Creating Store...'}
        {busy === 'verifying' && 'Verifying...'}
        {!working && 'Verify & Create Store'}
      </AuthButton>
      <div className="flex flex-col items-center sm:flex-row sm:justify-between">
        <Button
          variant="ghost"
          icon={<ArrowLeft />}
          className="sm:-ml-3"
          disabled={busy !== null}
          onClick={onBack}
        >
          Wrong email? Go back
        </Button>
        <Button variant="ghost" className="sm:-mr-3" disabled={busy !== null} onClick={onResend}>
          {busy === 'resending' ? 'Resending…' : 'Resend code'}
        </Button>
      </div>
    </form>
  )
}
