import { cn } from '@/ui/cn'
import { Input, type InputProps } from '@/ui/input'
import { unreadAmount } from '@/ui/money-text'
import { useMarkedNumber } from '@/ui/use-marked-number'

export interface MoneyInputProps
  extends Omit<InputProps, 'value' | 'type' | 'inputMode' | 'leading' | 'onChange'> {
  /** The text exactly as typed; `parseMoney` reads the amount from it, `moneyText` writes the first one. */
  value: string
  onValueChange: (text: string) => void
  /** Decimals of the currency: 2 for dollars, 0 for yen, 3 for dinars. */
  digits: number
  /** The currency's sign or code, before the amount. */
  currency?: string
}

export function MoneyInput({ digits, currency, value, className, ...rest }: MoneyInputProps) {
  return (
    <Input
      aria-invalid={unreadAmount(value, digits) ? true : undefined}
      placeholder={(0).toFixed(digits)}
      autoComplete="off"
      // A scanned code is no amount.
      data-scanner-input="true"
      {...rest}
      {...useMarkedNumber(rest)}
      value={value}
      inputMode={digits > 0 ? 'decimal' : 'numeric'}
      leading={currency && <span className="shrink-0">{currency}</span>}
      className={cn('tabular-nums', className)}
    />
  )
}
