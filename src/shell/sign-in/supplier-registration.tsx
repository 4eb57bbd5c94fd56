import { type FormEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { COUNTRY_NAME_OPTIONS, currencyForCountryName } from '@/foundation/locale/countries'
import { VENDOR_TYPE_DESCRIPTIONS, VENDOR_TYPE_LABELS, VENDOR_TYPES } from '@/shared/options/vendor-types'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { PasswordInput } from '@/shared/sign-in/password-input'
import { showErrors } from '@/shared/sign-in/show-errors'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { toast } from '@/ui/toast'
import type { SupplierInvitation } from './supplier-invitation'

const KINDS = [
  { value: '', label: 'Select one' },
  ...VENDOR_TYPES.map((value) => ({
    value,
    label: `${VENDOR_TYPE_LABELS[value]} — ${VENDOR_TYPE_DESCRIPTIONS[value]}`,
  })),
]
const COUNTRIES = [{ value: '', label: 'Select a country (optional)' }, ...COUNTRY_NAME_OPTIONS]

/** Texts of the backend that mean the invitation itself is no longer good. */
const DEAD_INVITATION = /invalid_invite|expired|accepted|revoked/

const EMPTY = { name: '', store_name: '', vendor_type: '', country: '', password: '', confirmPassword: '' }
type Form = typeof EMPTY
type Errors = Partial<Record<keyof Form, string>>

function check({ name, store_name, vendor_type, password, confirmPassword }: Form): Errors {
  const errors: Errors = {}
  if (!name.trim()) errors.name = 'Your name is required'
  if (!store_name.trim()) errors.store_name = 'A store name is required'
  if (!vendor_type) errors.vendor_type = 'Please tell us what kind of business you are'
  if (!password) errors.password = 'Password is required'
  else if (password.length < 8) errors.password = 'Password must be at least 8 characters'
  if (password !== confirmPassword) errors.confirmPassword = 'Passwords do not match'
  return errors
}

export interface SupplierRegistrationProps {
  token: string
  invitation: SupplierInvitation & { valid: true }
  /** The invitation turned out to be of no use, and why. */
  onRefused: (reason: string) => void
}

/** Opens the account and the wholesale store of an invited supplier. */
export function SupplierRegistration({ token, invitation, onRefused }: SupplierRegistrationProps) {
  const { email, businessName } = invitation
  const { login } = useAuth()
  const platform = usePlatformDisplayName()
  const navigate = useNavigate()
  const [form, setForm] = useState({ ...EMPTY, vendor_type: invitation.vendorType })
  const [errors, setErrors] = useState<Errors>({})
  const [passwordsShown, setPasswordsShown] = useState(false)
  const [submitting, setSubmitting] = useState(false)

  const control = (field: keyof Form) => ({
    value: form[field],
    onValueChange: (value: string) => {
      setForm((before) => ({ ...before, [field]: value }))
      setErrors((before) => ({ ...before, [field]: undefined }))
    },
  })

  function explain(failure: unknown) {
    const text = getEdgeErrorMessage(failure, 'Could not set up your store.')
    if (text === 'email_already_registered') {
      setErrors({ password: 'An account already exists for this email. Please sign in instead.' })
    } else if (DEAD_INVITATION.test(text)) onRefused(text.replace('invalid_invite', 'invalid'))
    else toast({ title: 'Setup failed', description: text, variant: 'destructive' })
  }

  async function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const found = check(form)
    showErrors(event.currentTarget, () => setErrors(found))
    if (Object.keys(found).length > 0) return
    setSubmitting(true)
    try {
      await invokeEdgeFunction('b2b-supplier-onboarding', {
        action: 'register',
        token,
        name: form.name.trim(),
        email,
        password: form.password,
        store_name: form.store_name.trim(),
        vendor_type: form.vendor_type,
        country: form.country || null,
        currency: currencyForCountryName(form.country) ?? null,
        phone: null,
      })
      toast({ title: 'Welcome aboard', description: 'Your wholesale store is ready.' })
      await login({ email, password: form.password })
      navigate('/dashboard-redirect')
    } catch (failure) {
      explain(failure)
    }
    setSubmitting(false)
  }

  return (
    <AuthLayout
      width={520}
      title="Set up your wholesale store"
      subtitle={`${businessName && `Welcome, ${businessName}. `}You've been approved to sell wholesale on ${platform}.`}
      documentTitle="Set up your wholesale store · Merovant"
      footer={
        <>
          Already have an account? <AuthLink to="/login">Sign in</AuthLink>
        </>
      }
    >
      <form noValidate onSubmit={submit} className="flex flex-col gap-5">
        <Field label="Work email" hint="This is the email your invite was sent to.">
          <Input size="lg" type="email" name="email" autoComplete="username" value={email} disabled />
        </Field>
        <Field label="Your name" error={errors.name}>
          <Input
            size="lg"
            name="name"
            autoComplete="name"
            placeholder="Enter your full name"
            {...control('name')}
          />
        </Field>
        <Field label="Store name" error={errors.store_name}>
          <Input
            size="lg"
            name="organization"
            autoComplete="organization"
            placeholder="e.g. Acme Wholesale"
            {...control('store_name')}
          />
        </Field>
        {!invitation.vendorType && (
          <Field label="What kind of business are you?" error={errors.vendor_type}>
            <Select size="lg" options={KINDS} {...control('vendor_type')} />
          </Field>
        )}
        <Field label="Country">
          <Select size="lg" autoComplete="country-name" options={COUNTRIES} {...control('country')} />
        </Field>
        <Field label="Password" error={errors.password}>
          <PasswordInput
            name="new-password"
            autoComplete="new-password"
            placeholder="At least 8 characters"
            shown={passwordsShown}
            onShownChange={setPasswordsShown}
            {...control('password')}
          />
        </Field>
        <Field label="Confirm password" error={errors.confirmPassword}>
          <PasswordInput
            name="confirm-password"
            autoComplete="new-password"
            placeholder="Re-enter your password"
            shown={passwordsShown}
            {...control('confirmPassword')}
          />
        </Field>
        <AuthButton loading={submitting}>
          {submitting ? 'Setting up your store…' : 'Create my wholesale store'}
        </AuthButton>
      </form>
    </AuthLayout>
  )
}
