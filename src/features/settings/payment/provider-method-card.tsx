/*
 * Builds the card that link methods have in common, with the head, the environment, the
 * credentials, a currency for some methods, and the caller's own children last. It holds no state:
 * each field makes a new form from `form` and gives it to `setForm`.
 */
import type { ReactNode } from 'react'
import { CURRENCY_CHOOSERS, type LinkMethod } from '@/services/payments/payment-methods'
import { ProviderCard } from '@/shared/providers/provider-card'
import {
  CredentialFields,
  CurrencyCodeField,
  EnvironmentToggle,
  headOf,
  type MethodForm,
  type MethodSwitches,
} from './provider-fields'

export interface ProviderMethodCardProps extends MethodSwitches, MethodForm {
  method: LinkMethod
  storeCurrency: string
  /** What only this provider has, below the fields. */
  children?: ReactNode
}

/** The settings of a method whose provider takes the payment on a page of its own. */
export function ProviderMethodCard({
  method,
  form,
  setForm,
  storeCurrency,
  children,
  ...switches
}: ProviderMethodCardProps) {
  // `find` gives back the id in the narrower type of the list, which lets it index
  // `form.currency`. For a method outside the list it is undefined, and the currency field is not
  // drawn.
  const chooser = CURRENCY_CHOOSERS.find((id) => id === method)
  return (
    <ProviderCard {...switches} {...headOf(method)}>
      <EnvironmentToggle provider={method} form={form} setForm={setForm} />
      <div className="grid gap-4 md:grid-cols-2">
        <CredentialFields provider={method} form={form} setForm={setForm} />
        {chooser && (
          <CurrencyCodeField
            value={form.currency[chooser]}
            onChange={(code) => setForm({ ...form, currency: { ...form.currency, [chooser]: code } })}
            storeCurrency={storeCurrency}
          />
        )}
      </div>
      {children}
    </ProviderCard>
  )
}
