/*
 * Binds one barcode input to two form fields, the code and its format. Typed text, a hardware scan
 * and a camera scan all end in `change`, and `addCode` also guesses the format. The scanner switch
 * shares the input's ref, so that it can focus the field and mark it while it is on.
 */
import { type FieldPathByValue, type FieldPathValue, type FieldValues, useController } from 'react-hook-form'
import { type BarcodeType, guessBarcodeType } from '@/services/products/barcode-types'
import { CameraScanButton } from '@/shared/camera-scan-button'
import { keepEnter } from '@/shared/forms/keep-enter'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { ScannerToggle } from './scanner-toggle'
import { useScannerSwitch } from './use-scanner-switch'

/** The shortest code whose format is guessed. */
const SHORTEST = 6

export interface SharedBarcodeFieldProps<Values extends FieldValues, Output> {
  form: ZodForm<Values, Output>
  name: FieldPathByValue<Values, string>
  /** The field of the format, which follows the code once there is enough of it. */
  typeName: FieldPathByValue<Values, BarcodeType>
  label: string
  placeholder: string
  hint?: string
  ready: string
  scannerOn: string
  scannerOff: string
  /** The scanner's button has a label. */
  hasScanLabel?: boolean
}

/** The barcode shared by all units. */
export function SharedBarcodeField<Values extends FieldValues, Output>({
  form,
  name,
  typeName,
  label,
  placeholder,
  hint,
  ready,
  scannerOn,
  scannerOff,
  hasScanLabel,
}: SharedBarcodeFieldProps<Values, Output>) {
  const { field, fieldState } = useController({ control: form.control, name })
  const change = (code: string) => {
    // An error goes away with the first change instead of standing beside a new code.
    if (fieldState.error) form.clearErrors(name)
    field.onChange(code)
  }
  // Replaces the format too, even one that was chosen by hand. Typing "40063" changes only the
  // code; the sixth character brings the first guess, and each later change guesses again from the
  // whole text. Scanned codes come here whatever their length.
  const addCode = (code: string) => {
    change(code)
    form.setValue(typeName, guessBarcodeType(code) as FieldPathValue<Values, typeof typeName>, {
      shouldDirty: true,
    })
  }
  const scanner = useScannerSwitch(addCode)
  const marked = useMarkedNumber({})
  const state = scanner.isScanning ? 'Scanning...' : ready
  return (
    <Field label={label} error={fieldState.error?.message} hint={scanner.isOn ? state : hint}>
      <div className="flex gap-2">
        <Input
          {...scanner.fieldProps}
          {...marked}
          data-code
          value={field.value}
          placeholder={placeholder}
          autoComplete="off"
          className={cn('font-mono', scanner.isScanning && 'border-success ring-1 ring-success')}
          // Scanners end a code with Enter, which must not submit the form.
          onKeyDown={(event) => {
            keepEnter(event)
            // The switch turns itself off only for a code that it recognised as a scan. One that
            // arrived as plain typing ends here.
            if (event.key === 'Enter') scanner.switchOff()
          }}
          onValueChange={(text) => (text.length >= SHORTEST ? addCode(text) : change(text))}
        />
        <ScannerToggle
          isOn={scanner.isOn}
          onToggle={scanner.toggle}
          onLabel={scannerOn}
          offLabel={scannerOff}
          hasText={hasScanLabel}
        />
        <CameraScanButton compact onScan={addCode} />
      </div>
    </Field>
  )
}
