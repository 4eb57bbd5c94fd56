/*
 * Holds the pieces from which the cards of payment methods are put together: heads, environment
 * and credential fields, a currency field, addresses to copy and test results. The fields are
 * controlled. Those that take a `MethodForm` build a whole new form for each edit and hand it to
 * `setForm`, while `CurrencyCodeField` reports just its code and leaves the merging to its card.
 */
import { Banknote, Check, Copy, CreditCard, Landmark, Smartphone, Wallet } from 'lucide-react'
import type { ReactNode } from 'react'
import { capitalize } from '@/foundation/text/words'
import {
  PAYMENT_CREDENTIAL_NAMES,
  PAYMENT_CREDENTIALS,
  PAYMENT_METHODS,
  type PaymentMethod,
  type PaymentProvider,
} from '@/services/payments/payment-methods'
import type { PaymentSettingsForm } from '@/services/settings/payment-settings'
import { CredentialField } from '@/shared/providers/credential-field'
import type { ProviderCardProps } from '@/shared/providers/provider-card'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { RadioGroup } from '@/ui/radio-group'
import { useCopy } from '@/ui/use-copy'

/**
 * The keys are the icon names found in `PAYMENT_METHODS`. `headOf` looks them up here, so a new
 * name there needs an entry in this table too.
 */
const ICONS = { bank: Landmark, card: CreditCard, cash: Banknote, phone: Smartphone, wallet: Wallet }

/** The head of a method's card. */
export function headOf(method: PaymentMethod) {
  const { label, description, icon } = PAYMENT_METHODS[method]
  return { title: label, description, icon: ICONS[icon] }
}

/** The settings as a method's card edits them. */
export interface MethodForm {
  form: PaymentSettingsForm
  /**
   * Takes the whole form, not a change. The fields spread the `form` of their last render, so two
   * calls before the next render would keep only the second edit.
   */
  setForm: (form: PaymentSettingsForm) => void
}

/** The two switches that every payment method has. */
export type MethodSwitches = Required<
  Pick<ProviderCardProps, 'enabled' | 'onToggle' | 'inStore' | 'onToggleInStore'>
> &
  Pick<ProviderCardProps, 'warning'>

/**
 * Both the form and its `environment` are copied before the one provider's entry is replaced,
 * which keeps the choices of the other providers.
 */
export function EnvironmentToggle({ provider, form, setForm }: MethodForm & { provider: PaymentProvider }) {
  // These are the provider's own names for its two environments. The chosen name goes into the
  // form as it is, and need not be spelled `test` or `live`.
  const { test, live } = PAYMENT_METHODS[provider].environments
  return (
    <Field label="Environment">
      <RadioGroup
        look="segments"
        value={form.environment[provider]}
        onValueChange={(chosen) =>
          setForm({ ...form, environment: { ...form.environment, [provider]: chosen } })
        }
        options={[test, live].map((environment) => ({ value: environment, label: capitalize(environment) }))}
      />
    </Field>
  )
}

/** A field for each key of the provider. */
export function CredentialFields({ provider, form, setForm }: MethodForm & { provider: PaymentProvider }) {
  // Puts the chosen environment into a text: with `test` chosen, "Your {environment} key" becomes
  // "Your test key". Only the first placeholder in a text is replaced, and a missing text stays
  // undefined.
  const named = (text?: string) => text?.replace('{environment}', form.environment[provider])
  // The fields appear in the order of `PAYMENT_CREDENTIAL_NAMES`. A provider without any
  // credentials gets an empty list.
  return PAYMENT_CREDENTIAL_NAMES.filter((name) => PAYMENT_CREDENTIALS[name].provider === provider).map(
    (name) => {
      const { label, placeholder, hint, isSecret } = PAYMENT_CREDENTIALS[name]
      return (
        <CredentialField
          key={name}
          label={label}
          type={isSecret ? 'secret' : 'text'}
          value={form.credentials[name]}
          onChange={(value) => setForm({ ...form, credentials: { ...form.credentials, [name]: value } })}
          placeholder={named(placeholder)}
          hint={named(hint)}
        />
      )
    },
  )
}

interface CurrencyCodeFieldProps {
  value: string
  onChange: (code: string) => void
  storeCurrency: string
}

/**
 * What is typed is upper-cased before it leaves, so "kes" arrives as "KES". The limit of three
 * characters is an upper one only: a shorter or empty code is passed on as well.
 */
export function CurrencyCodeField({ value, onChange, storeCurrency }: CurrencyCodeFieldProps) {
  return (
    <Field
      label="Default Currency"
      hint={`3-letter code. Defaults to your store currency (${storeCurrency}).`}
    >
      <Input
        value={value}
        maxLength={3}
        placeholder={storeCurrency}
        autoComplete="off"
        onValueChange={(code) => onChange(code.toUpperCase())}
      />
    </Field>
  )
}

const COPIED_MS = 1500

/** An address that the merchant copies into the provider's own pages. */
export function AddressToCopy({ label, address }: { label?: string; address: string }) {
  // The copied state falls back after `COPIED_MS`, which turns the check mark into the copy icon
  // again.
  const { copy, isCopied } = useCopy(address, { resetAfterMs: COPIED_MS })
  return (
    <div className="flex min-w-0 items-center gap-2">
      {label && <span className="w-24 shrink-0 text-ink-soft capitalize">{label}</span>}
      <code
        title={address}
        className="min-w-0 flex-1 truncate rounded-md border border-line bg-surface px-2 py-1.5 font-mono text-ink text-xs"
      >
        {address}
      </code>
      <IconButton
        size="sm"
        label="Copy"
        icon={isCopied ? <Check className="text-success-ink" /> : <Copy />}
        onClick={copy}
      />
    </div>
  )
}

export function AddressBox({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-2 rounded-lg bg-canvas p-3 text-sm">
      <p className="font-medium text-ink">{title}</p>
      {children}
    </div>
  )
}

/**
 * The status box stays in the page even without a text, because screen readers announce a change
 * inside a live region more reliably than a region that appears together with its text. While it
 * is empty, the negative margin takes back the space above it.
 */
export function TestResult({ text }: { text: string | null }) {
  return (
    <div role="status" className="empty:-mt-4">
      {text && <p className="rounded-lg bg-canvas px-3 py-2 text-ink text-sm">{text}</p>}
    </div>
  )
}
