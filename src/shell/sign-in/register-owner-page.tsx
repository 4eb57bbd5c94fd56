import { lazy, Suspense, useState } from 'react'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { Progress } from '@/ui/progress'
import { ConfirmStep } from './confirm-step'
import { DetailsStep } from './details-step'
import { registrationProgress } from './registration'
import { StoreStep } from './store-step'
import { useRegistration } from './use-registration'

// Loaded on demand, so that ordinary registration doesn't download the form libraries.
const RequestToJoinForm = lazy(async () => ({
  default: (await import('./request-to-join-form')).RequestToJoinForm,
}))

import { useSessionError } from '@/shared/sign-in/use-session-error'

const STEPS = { details: 'Your details', store: 'Your store', confirm: 'Confirm your email' }

function OwnerRegistration() {
  const registration = useRegistration()
  const sessionError = useSessionError()
  const [codeTyped, setCodeTyped] = useState(false)
  const { form, step, busy, email, taken, sendError } = registration
  const shared = {
    form,
    errors: registration.errors,
    change: registration.change,
    existing: registration.existing,
  }
  return (
    <AuthLayout
      width={560}
      title="Create your store"
      documentTitle="Create your store · Merovant"
      footer={
        <>
          Already have an account? <AuthLink to="/login">Sign in</AuthLink>
        </>
      }
    >
      <div className="flex flex-col gap-6">
        <Progress
          label={STEPS[step]}
          detail={`Step ${Object.keys(STEPS).indexOf(step) + 1} of 3`}
          value={step === 'confirm' ? 100 : registrationProgress(form)}
        />
        {sessionError && <AuthNotice>{sessionError}</AuthNotice>}
        {taken && (
          <AuthNotice tone="info">
            An account already exists for <strong className="font-semibold">{email}</strong>.{' '}
            <AuthLink to="/login" className="underline">
              Sign in instead
            </AuthLink>
            .
          </AuthNotice>
        )}
        {step === 'store' && sendError && <AuthNotice>{sendError}</AuthNotice>}
        {step === 'details' && <DetailsStep {...shared} onSubmit={registration.submitDetails} />}
        {step === 'store' && (
          <StoreStep
            {...shared}
            codeTyped={codeTyped}
            onCodeTyped={() => setCodeTyped(true)}
            busy={busy === 'sending' || busy === 'creating' ? busy : null}
            onBack={registration.goBack}
            onSubmit={registration.submitStore}
          />
        )}
        {step === 'confirm' && (
          <ConfirmStep
            email={email}
            code={registration.code}
            onCodeChange={registration.typeCode}
            error={registration.codeError}
            info={registration.codeInfo}
            busy={busy === 'sending' ? null : busy}
            onSubmit={registration.submitCode}
            onResend={registration.resendCode}
            onBack={registration.goBack}
          />
        )}
      </div>
    </AuthLayout>
  )
}

/** Opens a store, or takes a request to join where the operator admits merchants. */
export default function RegisterOwnerPage() {
  const { flags, isLoading } = useDeploymentConfig()
  return isLoading || flags['merchants.self_signup'] ? (
    <OwnerRegistration />
  ) : (
    <Suspense>
      <RequestToJoinForm />
    </Suspense>
  )
}
