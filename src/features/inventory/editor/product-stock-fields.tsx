import { Barcode, Calculator } from 'lucide-react'
import { Field } from '@/ui/field'
import { NumberInput } from '@/ui/number-input'
import { RadioGroup } from '@/ui/radio-group'
import type { ProductFieldsProps } from './product-fields'
import { BarcodeFormatField } from './stock/barcode-format-field'
import { SharedBarcodeField } from './stock/shared-barcode-field'
import { UnitReceiver, type UnitReceiverProps, type UnitWords } from './stock/unit-receiver'

const MODES = [
  { value: 'quantity', label: 'Quantity-based', hint: 'Manual count', icon: <Calculator /> },
  { value: 'barcode', label: 'Barcode-based', hint: 'Scan individual items', icon: <Barcode /> },
] as const

const WORDS: UnitWords = {
  heading: 'Scan Barcodes to Receive Inventory',
  scannerOn: 'Scanner Active',
  scannerOff: 'Activate Scanner',
  ready: 'Scanner ready - Scan barcode now',
  listed: (count) => `Scanned Barcodes (${count} items):`,
  duplicate: (code) => `Barcode ${code} already exists`,
}
const FORMAT = { label: 'Barcode Format', hint: 'Select the barcode format type' }

export interface ProductStockFieldsProps extends ProductFieldsProps, Omit<UnitReceiverProps, 'words'> {
  /** How many individually coded units can be sold. */
  unitCount: number
}

/** How a product's stock is counted, and what that way needs. */
export function ProductStockFields({
  draft,
  errors,
  onChange,
  unitCount,
  ...owner
}: ProductStockFieldsProps) {
  const isCoded = draft.tracking_mode === 'barcode'
  const format = (
    <BarcodeFormatField
      {...FORMAT}
      value={draft.barcode_type}
      onChange={(barcode_type) => onChange({ barcode_type })}
    />
  )
  return (
    <div className="flex flex-col gap-4">
      <Field label="Tracking Mode" required>
        <RadioGroup
          look="cards"
          options={MODES}
          value={draft.tracking_mode}
          onValueChange={(tracking_mode) => onChange({ tracking_mode })}
        />
      </Field>
      <div className="grid gap-4 sm:grid-cols-2">
        {isCoded ? (
          <div className="flex flex-col gap-1.5">
            <p className="font-medium text-ink text-sm">
              Stock Quantity
              <span aria-hidden="true" className="text-danger">
                {' *'}
              </span>
            </p>
            <p className="flex h-9 items-center rounded-lg border border-line bg-canvas px-3 tabular-nums">
              {`${unitCount} items`}
            </p>
            <p className="text-ink-faint text-xs">Auto-calculated from scanned barcodes</p>
          </div>
        ) : (
          <Field label="Stock Quantity" required error={errors.stock}>
            <NumberInput
              value={draft.stock}
              min={0}
              placeholder="0"
              onValueChange={(stock) => onChange({ stock })}
            />
          </Field>
        )}
        <Field
          label="Low Stock Alert"
          aside="(optional)"
          error={errors.threshold}
          hint={isCoded && `Current stock: ${unitCount} items`}
        >
          <NumberInput
            value={draft.threshold}
            min={0}
            placeholder="0"
            onValueChange={(threshold) => onChange({ threshold })}
          />
        </Field>
      </div>
      {isCoded ? (
        <>
          <UnitReceiver {...owner} words={WORDS} />
          {format}
        </>
      ) : (
        <div className="flex flex-col gap-4 border-line-soft border-t pt-4">
          <div>
            <h4 className="font-medium text-ink text-sm">Product Barcode / GTIN (Optional)</h4>
            <p className="mt-1 text-pretty text-ink-soft text-sm">
              The single manufacturer code (UPC, EAN or other GTIN) printed on every unit of this product —
              scan it at checkout to look the product up. One shared code for all units; to track each unit
              individually instead, switch to Barcode tracking above.
            </p>
          </div>
          <SharedBarcodeField
            label="UPC / EAN / GTIN"
            placeholder="Enter barcode (8-13 digits)"
            hint="Scan or manually enter the product barcode (6-14 characters)"
            ready={WORDS.ready}
            scannerOn="Scanner Active - Click to deactivate"
            scannerOff="Click to activate scanner"
            hasScanLabel
            value={draft.barcode}
            error={errors.barcode}
            onChange={(barcode, type) => onChange({ barcode, ...(type && { barcode_type: type }) })}
          />
          {format}
        </div>
      )}
    </div>
  )
}
