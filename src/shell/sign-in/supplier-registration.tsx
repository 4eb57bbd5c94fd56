/*
 * Collects what is needed for an invited supplier's store, has an edge function create it and
 * takes the supplier to the dashboard. `hasAccount` splits the work in two: someone with an
 * account is already signed in and is asked for no password, while someone new chooses one and is
 * signed in with it afterwards. The form's submit runs the mutation, and its failures go to
 * `explain`, which puts them at a field, in a toast or, if the invitation is dead, with the page
 * through `onRefused`.
 */
import { useNavigate } from 'react-router'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { COUNTRY_NAME_OPTIONS, currencyForCountryName } from '@/foundation/locale/countries'
import { asSentence } from '@/foundation/text/words'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { VENDOR_TYPE_DESCRIPTIONS, VENDOR_TYPE_LABELS, VENDOR_TYPES } from '@/shared/options/vendor-types'
import { NewPasswordFields, YourNameField } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { HaveAccount } from '@/shared/sign-in/have-account'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { toast } from '@/ui/toast'
import type { SupplierInvitation } from './supplier-invitation'

/**
 * The '' entry stands for no choice yet, and the schema requires one.
 */
const KINDS = [
  { value: '', label: 'Select one' },
  ...VENDOR_TYPES.map((value) => ({
    value,
    label: `${VENDOR_TYPE_LABELS[value]} — ${VENDOR_TYPE_DESCRIPTIONS[value]}`,
  })),
]
/**
 * Here '' is a valid answer, since the country may be left out; it is sent as null.
 */
const COUNTRIES = [{ value: '', label: 'Select a country (optional)' }, ...COUNTRY_NAME_OPTIONS]

/** Texts of the backend that mean the invitation itself is no longer good. */
const DEAD_INVITATION = /invalid_invite|expired|accepted|revoked/

/**
 * Each text field starts as '' and not undefined, so the inputs are controlled from the first
 * render.
 */
const EMPTY = { name: '', store_name: '', vendor_type: '', country: '', password: '', confirmation: '' }

/**
 * `hasAccount` has no input. It is carried in the form's values only so that the password rules
 * below can read it.
 */
const schema = z
  .object({
    /** Somebody who has an account keeps its password. */
    hasAccount: z.boolean(),
    name: requiredText('Your name is required'),
    store_name: requiredText('A store name is required'),
    vendor_type: requiredText('Please tell us what kind of business you are'),
    country: z.string(),
    password: z.string(),
    confirmation: z.string(),
  })
  .superRefine(({ hasAccount, password, confirmation }, context) => {
    // The password fields aren't rendered for an existing account and stay ''. Without this return
    // the form would be refused over fields that nobody can see or fill.
    if (hasAccount) return
    const refuse = (field: string, message: string) =>
      context.addIssue({ code: 'custom', path: [field], message })
    // The password gets one message at most: 'Password is required' for '', the one about length
    // for up to 7 characters.
    if (!password) refuse('password', 'Password is required')
    else if (password.length < 8) refuse('password', 'Password must be at least 8 characters')
    // Tested apart from the length, so both fields can be marked at once: 'abc' repeated as 'abd'
    // is too short and doesn't match. If both are empty they are equal, and only the password is
    // marked.
    if (password !== confirmation) refuse('confirmation', 'Passwords do not match')
  })

export interface SupplierRegistrationProps {
  token: string
  /**
   * Narrowed to the valid shape, so the caller has to check `valid` before it can render this.
   */
  invitation: SupplierInvitation & { valid: true }
  /** The invitation turned out to be of no use, and why. */
  onRefused: (reason: string) => void
}

/** Opens the wholesale store of an invited supplier, and their account unless they are signed in with it. */
export function SupplierRegistration({ token, invitation, onRefused }: SupplierRegistrationProps) {
  const { email, businessName, hasAccount } = invitation
  const { user, login, refreshUser } = useAuth()
  const platform = usePlatformDisplayName()
  const navigate = useNavigate()

  // The steps run in order: the store is created, then the session is brought up to date, then the
  // page changes. If the call fails, nothing after it runs. The general error toast is off because
  // `explain` reports each failure itself.
  const register = useAppMutation({
    mutationFn: async ({ name, store_name, vendor_type, country, password }: z.output<typeof schema>) => {
      // The address is taken from the invitation, not from the form. For an existing account the
      // password goes out as ''. A country left empty is sent as null, and so is the currency if
      // none is found for the country.
      const { store_id } = await invokeEdgeFunction<{ store_id: string }>('b2b-supplier-onboarding', {
        action: 'register',
        token,
        name,
        email,
        password,
        store_name,
        vendor_type,
        country: country || null,
        currency: currencyForCountryName(country) ?? null,
        phone: null,
      })
      toast({ title: 'Welcome aboard', description: 'Your wholesale store is ready.' })
      if (hasAccount) {
        // This supplier has a session already, so the user is only refreshed, and the new store is
        // named in the address to be opened.
        await refreshUser()
        // Loaded anew, so that the list of stores has the new one.
        window.location.assign(`/dashboard-redirect?store=${store_id}`)
      } else {
        // A new supplier has no session yet. The login with the password just chosen is awaited,
        // so the next page opens with the session in place.
        await login({ email, password })
        navigate('/dashboard-redirect')
      }
    },
    errorToast: false,
    onError: explain,
  })
  // The name is taken from the session only for an existing account. Without that test, someone
  // else who happens to be signed in while opening a new supplier's invitation would lend it their
  // name. A vendor type from the invitation fills its field, which is then not shown.
  const form = useZodForm({
    schema,
    defaultValues: {
      ...EMPTY,
      hasAccount,
      name: (hasAccount && user?.name) || '',
      vendor_type: invitation.vendorType,
    },
    onSubmit: register.mutateAsync,
  })

  // A function declaration, so that the mutation above can name it before this point. It uses
  // `form`, which is set by the time a submit can fail.
  function explain(failure: unknown): void {
    const text = getEdgeErrorMessage(failure, 'Could not set up your store.')
    if (text === 'email_already_registered') {
      // The backend's 'invalid_invite' is passed on as 'invalid', the key under which the page
      // finds its text; 'expired', 'accepted' and 'revoked' are keys already. Calling `onRefused`
      // makes the page replace this form, so no toast is needed.
      form.setError('password', {
        message: 'An account already exists for this email. Please sign in instead.',
      })
    } else if (DEAD_INVITATION.test(text)) onRefused(text.replace('invalid_invite', 'invalid'))
    else toast({ title: 'Setup failed', description: text, variant: 'destructive' })
  }

  // Without a business name the greeting in the subtitle comes out as '' and the sentence about
  // the approval stands alone. The e-mail input only displays the invited address: it is disabled
  // and not bound to the form.
  return (
    <AuthLayout
      width={520}
      title="Set up your wholesale store"
      subtitle={`${businessName && `${asSentence(`Welcome, ${businessName}`)} `}You've been approved to sell wholesale on ${platform}.`}
      documentTitle="Set up your wholesale store · Merovant"
      footer={<HaveAccount />}
    >
      <Form form={form} className="gap-5">
        <Field
          label="Work email"
          hint={
            hasAccount
              ? 'You are signed in with this account. The new store will belong to it.'
              : 'This is the email your invite was sent to.'
          }
        >
          <Input size="lg" type="email" name="email" autoComplete="username" value={email} disabled />
        </Field>
        <YourNameField form={formPart(form)} />
        <TextField
          form={form}
          name="store_name"
          label="Store name"
          size="lg"
          autoComplete="organization"
          placeholder="e.g. Acme Wholesale"
        />
        {!invitation.vendorType && (
          <SelectField
            form={form}
            name="vendor_type"
            label="What kind of business are you?"
            size="lg"
            options={KINDS}
          />
        )}
        <SelectField
          form={form}
          name="country"
          label="Country"
          size="lg"
          autoComplete="country-name"
          hint="Your prices are in its currency; without one, in Kenyan shillings."
          options={COUNTRIES}
        />
        {!hasAccount && (
          <NewPasswordFields form={formPart(form)} repeatPlaceholder="Re-enter your password" shownTogether />
        )}
        <AuthButton loading={form.isSubmitting}>
          {form.isSubmitting ? 'Setting up your store…' : 'Create my wholesale store'}
        </AuthButton>
      </Form>
    </AuthLayout>
  )
}
