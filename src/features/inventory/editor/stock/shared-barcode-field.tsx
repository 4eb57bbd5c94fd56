import { type BarcodeType, guessBarcodeType } from '@/services/products/barcode-types'
import { CameraScanButton } from '@/shared/camera-scan-button'
import { keepEnter } from '@/shared/forms/keep-enter'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { ScannerToggle } from './scanner-toggle'
import { useScannerSwitch } from './use-scanner-switch'

const LONGEST = 14
/** Shorter texts are still being typed. */
const SHORTEST = 6

export interface SharedBarcodeFieldProps {
  label: string
  placeholder: string
  hint?: string
  ready: string
  scannerOn: string
  scannerOff: string
  /** The scanner's button has a label. */
  hasScanLabel?: boolean
  value: string
  /** The likely format comes along once there is enough to tell it by. */
  onChange: (barcode: string, type?: BarcodeType) => void
  error?: string
}

/** The one code that is printed on every unit. */
export function SharedBarcodeField({
  label,
  placeholder,
  hint,
  ready,
  scannerOn,
  scannerOff,
  hasScanLabel,
  value,
  onChange,
  error,
}: SharedBarcodeFieldProps) {
  const take = (code: string) => onChange(code, guessBarcodeType(code))
  const scanner = useScannerSwitch(take)
  const state = scanner.isScanning ? 'Scanning...' : ready
  return (
    <Field label={label} error={error} hint={scanner.isOn ? state : hint}>
      <div className="flex gap-2">
        <Input
          {...scanner.fieldProps}
          value={value}
          maxLength={LONGEST}
          placeholder={placeholder}
          autoComplete="off"
          className={cn('font-mono', scanner.isScanning && 'border-success ring-1 ring-success')}
          // A scanner ends its code with it; the form is not done by then.
          onKeyDown={(event) => {
            keepEnter(event)
            if (event.key === 'Enter') scanner.switchOff()
          }}
          onValueChange={(text) => (text.length >= SHORTEST ? take(text) : onChange(text))}
        />
        <ScannerToggle
          isOn={scanner.isOn}
          onToggle={scanner.toggle}
          onLabel={scannerOn}
          offLabel={scannerOff}
          hasText={hasScanLabel}
        />
        <CameraScanButton compact onScan={take} />
      </div>
    </Field>
  )
}
