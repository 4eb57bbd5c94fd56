import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { registerAccount } from '@/foundation/auth/registration-service'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useBranding } from '@/foundation/deployment/use-branding'
import { isStoreCodeAvailable } from '@/foundation/store/store-code-service'
import { useStoreValidation } from '@/foundation/store/use-store'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { confirmedEmailQuery } from '@/shared/sign-in/confirmed-email'
import { forgetRegistration, keepRegistration, recallRegistration } from './kept-registration'
import {
  type Account,
  accountSchema,
  BLANK_ACCOUNT,
  BLANK_STORE,
  type StoreDetails,
  storeSchema,
} from './registration'
import { isAccountTaken, sendSignupVerificationCode } from './signup-code'

interface NewStore {
  account: Account
  store: StoreDetails
  /** Set once the mailed code was right: the agency that the store belongs to, or ''. */
  agencyId?: string
}

/** If the check fails, the backend still refuses a code that is taken. */
const isFree = (code: string) => isStoreCodeAvailable(code).catch(() => true)

/** The state of owner registration: the forms of its first two steps, and what their submission leads to. */
export function useRegistration() {
  const { user, register, clearError } = useAuth()
  const { branding } = useBranding()
  const ownStores = useStoreValidation()
  const navigate = useNavigate()
  const [kept] = useState(recallRegistration)
  const [step, setStep] = useState<'account' | 'store' | 'confirm'>('account')
  /** The submitted values of both forms. */
  const [account, setAccount] = useState(BLANK_ACCOUNT)
  const [store, setStore] = useState(BLANK_STORE)
  /** An address for which no code was mailed, since it has an account: that one's password opens the store. */
  const [takenEmail, setTakenEmail] = useState<string>()
  const isTaken = account.email.toLowerCase() === takenEmail
  /** An account whose code was right, should its store have to be created again. */
  const [verifiedAccount, setVerifiedAccount] = useState<{ account: Account; agencyId: string } | null>(null)
  /** The code of a store that may have been created although its response was lost. */
  const [triedCode, setTriedCode] = useState('')
  /** An account without a confirmed address goes through the mailed code, as a new one does. */
  const { data: confirmedEmail } = useQuery(confirmedEmailQuery(user?.id))
  const isSignedIn = (email: string) => email.trim().toLowerCase() === confirmedEmail
  const isOwnAccount = (email: string) => isSignedIn(email) || email.trim().toLowerCase() === takenEmail

  const create = useAppMutation({
    mutationFn: ({ account: { name, email, password }, store, agencyId }: NewStore) =>
      register(() =>
        registerAccount({
          ...store,
          name,
          email,
          password,
          role: 'owner',
          b2b_enabled: store.sells_wholesale,
          business_email: email,
          preVerified: agencyId !== undefined,
          // Nobody mails a code to who has an account already.
          agency_id: agencyId ?? branding.agency_id,
        }),
      ),
    // The session shows its own toast, and keeps the reason for the notice.
    errorToast: false,
    onError: (_, { store }) => {
      setTriedCode(store.store_code)
      setStep('store')
    },
  })
  const createStore = (input: NewStore) =>
    create.mutateAsync(input, {
      onSuccess() {
        forgetRegistration()
        return navigate('/dashboard-redirect')
      },
    })

  const send = useAppMutation({
    mutationFn: ({ email, password }: Account) => sendSignupVerificationCode({ email, password }),
    errorToast: false,
    onSuccess: () => setStep('confirm'),
    onError: (error, { email }) => isAccountTaken(error) && setTakenEmail(email.toLowerCase()),
  })

  const accountForm = useZodForm({
    schema: accountSchema(isOwnAccount, isSignedIn),
    defaultValues: {
      ...BLANK_ACCOUNT,
      name: user?.name ?? kept.account?.name ?? '',
      email: user?.email ?? kept.account?.email ?? '',
    },
    onSubmit: (values) => {
      keepRegistration({ account: { name: values.name, email: values.email } })
      setAccount(isSignedIn(values.email) ? { ...values, password: '' } : values)
      setStep('store')
    },
  })

  async function submitStore(values: StoreDetails): Promise<unknown> {
    clearError()
    send.reset()
    if (values.store_code !== triedCode && !(await isFree(values.store_code))) {
      const message = 'This store code is already in use. Please choose another.'
      return storeForm.setError('store_code', { message })
    }
    setStore(values)
    keepRegistration({ store: values })
    if (isOwnAccount(account.email)) return createStore({ account, store: values })
    if (
      verifiedAccount?.account.email === account.email &&
      verifiedAccount.account.password === account.password
    )
      return createStore({ account, store: values, agencyId: verifiedAccount.agencyId })
    return send.mutateAsync(account)
  }
  const storeForm = useZodForm({
    schema: storeSchema(ownStores),
    defaultValues: { ...BLANK_STORE, ...kept.store },
    onSubmit: submitStore,
  })

  return {
    step,
    setStep,
    accountForm,
    storeForm,
    account,
    isOwnAccount,
    isSignedIn,
    triedCode,
    isTaken,
    /** Why no code was sent. */
    sendError: isTaken ? null : send.error,
    isCreating: create.isPending,
    reportTaken() {
      setTakenEmail(account.email.toLowerCase())
      setStep('store')
    },
    createVerified(agencyId: string) {
      setVerifiedAccount({ account, agencyId })
      return createStore({ account, store, agencyId })
    },
  }
}
