import { type FormEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { isStoreCodeAvailable } from '@/foundation/store/store-service'
import { useStoreValidation } from '@/foundation/store/use-store'
import { showErrors } from '@/shared/sign-in/show-errors'
import {
  CODE_LENGTH,
  checkDetails,
  checkStore,
  EMPTY_REGISTRATION,
  type Registration,
  type RegistrationErrors,
} from './registration'
import { type CodeSent, sendSignupVerificationCode, verifySignupCode } from './signup-code'

const CODE_ERRORS: Record<string, string> = {
  bad_code: 'That code is incorrect.',
  expired: 'Code expired — resend.',
  locked: 'Too many attempts — resend.',
  no_code: 'Please request a new code.',
  no_user: 'Please request a new code.',
}

/** A failure to ask leaves it to the backend, which refuses a code that is taken. */
const isFree = (code: string) => isStoreCodeAvailable(code).catch(() => true)

const optional = (text: string) => text.trim() || undefined

/** A merchant's way from the first field to the open store. */
export function useRegistration() {
  const { user, register, clearError } = useAuth()
  const ownStores = useStoreValidation()
  const navigate = useNavigate()
  const [form, setForm] = useState(EMPTY_REGISTRATION)
  const [errors, setErrors] = useState<RegistrationErrors>({})
  const [step, setStep] = useState<'details' | 'store' | 'confirm'>('details')
  const [busy, setBusy] = useState<'sending' | 'resending' | 'verifying' | 'creating' | null>(null)
  const [sendError, setSendError] = useState('')
  const [taken, setTaken] = useState(false)
  const [code, setCode] = useState('')
  const [codeError, setCodeError] = useState('')
  const [codeInfo, setCodeInfo] = useState('')
  /** Whose account is open already, though their store could not be created yet. */
  const [verified, setVerified] = useState<{ email: string; password: string; agencyId: string } | null>(null)

  const email = form.email.trim()
  const existing = user?.email === email.toLowerCase()

  function change(changes: Partial<Registration>) {
    setForm((before) => ({ ...before, ...changes }))
    setErrors((before) =>
      Object.fromEntries(Object.entries(before).filter(([field]) => !Object.hasOwn(changes, field))),
    )
  }

  function forgetCode() {
    setCode('')
    setCodeError('')
    setCodeInfo('')
  }

  async function create(agencyId?: string) {
    setBusy('creating')
    try {
      await register({
        name: form.name.trim(),
        email,
        password: form.password,
        role: 'owner',
        store_name: form.store_name.trim(),
        store_code: form.store_code,
        business_type: form.business_type,
        b2b_enabled: form.sells_wholesale,
        vendor_type: form.sells_wholesale ? form.vendor_type : undefined,
        business_address: optional(form.business_address),
        business_phone: optional(form.business_phone),
        business_description: optional(form.business_description),
        business_country: optional(form.business_country),
        business_currency: optional(form.business_currency),
        business_email: email,
        preVerified: agencyId === undefined ? undefined : true,
        agency_id: agencyId || undefined,
      })
      navigate('/dashboard-redirect')
    } catch {
      // The session keeps the reason, and the notice shows it.
      setStep('store')
    }
  }

  function refuse({ code: reason, error }: CodeSent, show: (text: string) => void, fallback: string) {
    setTaken(reason === 'exists')
    if (reason === 'exists') setStep('store')
    else show(error || fallback)
  }

  async function sendCode() {
    setBusy('sending')
    const answer = await sendSignupVerificationCode(email, form.password)
    if (!answer.ok) {
      refuse(answer, setSendError, 'Could not send the verification code. Please try again.')
      return
    }
    forgetCode()
    setStep('confirm')
  }

  /** Runs one action; the buttons stay busy until its last part has ended. */
  async function work(action: () => Promise<void>) {
    clearError()
    setSendError('')
    setTaken(false)
    setCodeError('')
    setCodeInfo('')
    try {
      await action()
    } finally {
      setBusy(null)
    }
  }

  function submitDetails(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const found = checkDetails(form, existing)
    showErrors(event.currentTarget, () => setErrors(found))
    if (Object.keys(found).length === 0) setStep('store')
  }

  function submitStore(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const fields = event.currentTarget
    const details = checkDetails(form, existing)
    if (Object.keys(details).length > 0) {
      setErrors(details)
      setStep('details')
      return
    }
    void work(async () => {
      setBusy(existing ? 'creating' : 'sending')
      const found = checkStore(form, ownStores)
      if (!found.store_code && !(await isFree(form.store_code))) {
        found.store_code = 'This store code is already in use. Please choose another.'
      }
      showErrors(fields, () => setErrors(found))
      if (Object.keys(found).length > 0) return
      if (existing) await create()
      else if (verified?.email === email && verified.password === form.password)
        await create(verified.agencyId)
      else await sendCode()
    })
  }

  function submitCode() {
    if (code.length !== CODE_LENGTH) return setCodeError('Enter the 6-digit code from your email.')
    void work(async () => {
      setBusy('verifying')
      const answer = await verifySignupCode(email, code, form.password)
      if (!answer.ok || !answer.verified) {
        setCodeError(CODE_ERRORS[answer.code ?? ''] ?? 'Could not verify the code. Please try again.')
        return
      }
      setVerified({ email, password: form.password, agencyId: answer.agencyId })
      await create(answer.agencyId)
    })
  }

  function resendCode() {
    void work(async () => {
      setBusy('resending')
      const answer = await sendSignupVerificationCode(email, form.password)
      if (answer.ok) setCodeInfo(`A new code was sent to ${email}.`)
      else refuse(answer, setCodeError, 'Could not resend the code. Please try again.')
    })
  }

  return {
    ...{ form, errors, change, existing, email, step, busy, sendError, taken, code, codeError, codeInfo },
    ...{ submitDetails, submitStore, submitCode, resendCode },
    typeCode(digits: string) {
      setCode(digits)
      setCodeError('')
    },
    goBack() {
      forgetCode()
      setStep(step === 'confirm' ? 'store' : 'details')
    },
  }
}
