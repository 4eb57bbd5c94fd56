/*
 * A required price input in the store's currency for callers that keep the value and error
 * themselves, not in a form object.
 */
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { Field } from '@/ui/field'
import { MoneyInput } from '@/ui/money-input'
import { PRICE_DIGITS } from './product-form'

export interface PriceFieldProps {
  label: string
  aside: string
  /**
   * The text as typed, not a number; each edit returns through `onChange` as text.
   */
  value: string
  onChange: (text: string) => void
  error?: string
  hint?: ReactNode
}

export function PriceField({ label, aside, value, onChange, error, hint }: PriceFieldProps) {
  const { currencySymbol } = useCurrency()
  return (
    <Field label={label} required aside={aside} error={error} hint={hint}>
      <MoneyInput digits={PRICE_DIGITS} currency={currencySymbol} value={value} onValueChange={onChange} />
    </Field>
  )
}
