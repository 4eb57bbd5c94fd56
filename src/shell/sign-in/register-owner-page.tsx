/*
 * Serves the address for opening a store and decides between two ways in: registration in three
 * steps, or a request to join. The steps share one `useRegistration` result, which holds both
 * forms and the current step, so that moving between them keeps what was entered. Each step gets
 * callbacks to move on or back, and the page around them shows the progress and the errors.
 */
import { useState } from 'react'
import { Navigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { HaveAccount } from '@/shared/sign-in/have-account'
import { useSessionError } from '@/shared/sign-in/use-session-error'
import { Progress } from '@/ui/progress'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { AccountStep } from './account-step'
import { AccountTaken } from './account-taken'
import { ConfirmStep } from './confirm-step'
import { registrationProgress } from './registration'
import { RequestToJoinForm } from './request-to-join-form'
import { StoreStep } from './store-step'
import { useRegistration } from './use-registration'

/**
 * The order of the keys matters: the step number is the position in this object plus one, so
 * `store` gives "Step 2 of 3". The 3 is written out there and has to change along with the keys.
 */
const STEPS = { account: 'Your details', store: 'Your store', confirm: 'Confirm your email' }

function OwnerRegistration() {
  const registration = useRegistration()
  const sessionError = useSessionError()
  // Kept here and not in `StoreStep`, which is unmounted whenever another step shows and would
  // forget it.
  const [isCodeTyped, setCodeTyped] = useState(false)
  const { step, setStep, account, accountForm, storeForm, isOwnAccount, isCreating } = registration
  // The values as they are being typed. They let the account step react to an address at once,
  // while the later steps work with `account`.
  const accountValues = accountForm.watch()
  // Many press the browser's Back to see the step before. Of the first one, little is lost.
  const isStarted = step !== 'account' || storeForm.formState.isDirty
  // The dirty store form counts too, because someone can go back from the store step to the first
  // one with store details already entered. Account details alone don't count as started.
  useLeaveGuard(isStarted)
  useUnsavedChangesGuard(isStarted)
  return (
    <AuthLayout
      width={560}
      title="Create your store"
      documentTitle="Create your store · Merovant"
      footer={<HaveAccount />}
    >
      <div className="flex flex-col gap-6">
        <Progress
          label={STEPS[step]}
          detail={`Step ${Object.keys(STEPS).indexOf(step) + 1} of 3`}
          value={step === 'confirm' ? 100 : registrationProgress(accountValues, storeForm.watch())}
        />
        {sessionError && <AuthNotice>{sessionError}</AuthNotice>}
        {registration.isTaken && <AccountTaken email={account.email} />}
        {step === 'store' && registration.sendError && (
          <AuthNotice>{registration.sendError.message}</AuthNotice>
        )}
        {step === 'account' && (
          <AccountStep
            form={accountForm}
            isExisting={isOwnAccount(accountValues.email)}
            isSignedIn={registration.isSignedIn(accountValues.email)}
          />
        )}
        {step === 'store' && (
          <StoreStep
            form={storeForm}
            isCodeTyped={isCodeTyped}
            triedCode={registration.triedCode}
            onCodeTyped={() => setCodeTyped(true)}
            isExisting={isOwnAccount(account.email)}
            isCreating={isCreating}
            onBack={() => setStep('account')}
          />
        )}
        {step === 'confirm' && (
          <ConfirmStep
            account={account}
            isCreating={isCreating}
            onVerified={registration.createVerified}
            onTaken={registration.reportTaken}
            onBack={() => setStep('store')}
          />
        )}
      </div>
    </AuthLayout>
  )
}

/** Opens a store, or takes a request to join where the operator admits merchants. */
export default function RegisterOwnerPage() {
  const { flags, isLoading } = useDeploymentConfig()
  const { user } = useAuth()
  // While the configuration is loading the flag isn't known yet, and registration is shown.
  // `OwnerRegistration` is a component of its own so that its hooks run only on this branch.
  if (isLoading || flags['merchants.self_signup']) return <OwnerRegistration />
  // Operators can approve only an application that comes with an account.
  return user ? <Navigate replace to="/marketplace/apply" /> : <RequestToJoinForm />
}
