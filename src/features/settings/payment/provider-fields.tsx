import { Check, Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { capitalize } from '@/foundation/text/words'
import type { ProviderCardProps } from '@/shared/providers/provider-card'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { RadioGroup } from '@/ui/radio-group'
import { useCopy } from '@/ui/use-copy'

/** The two switches that every payment method has. */
export type MethodSwitches = Required<
  Pick<ProviderCardProps, 'enabled' | 'onToggle' | 'inStore' | 'onToggleInStore'>
> &
  Pick<ProviderCardProps, 'warning'>

export interface EnvironmentToggleProps<T extends string> {
  value: T
  onChange: (value: T) => void
  environments: readonly T[]
}

export function EnvironmentToggle<T extends string>({
  value,
  onChange,
  environments,
}: EnvironmentToggleProps<T>) {
  return (
    <Field label="Environment">
      <RadioGroup
        look="segments"
        value={value}
        onValueChange={onChange}
        options={environments.map((environment) => ({ value: environment, label: capitalize(environment) }))}
      />
    </Field>
  )
}

interface CurrencyCodeFieldProps {
  value: string
  onChange: (code: string) => void
  storeCurrency: string
}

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

export function TestResult({ text }: { text: string | null }) {
  return (
    <div role="status" className="empty:-mt-4">
      {text && <p className="rounded-lg bg-canvas px-3 py-2 text-ink text-sm">{text}</p>}
    </div>
  )
}
