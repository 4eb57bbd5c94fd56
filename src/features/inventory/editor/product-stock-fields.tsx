/*
 * Shows how a product's stock is kept: as a typed number with one shared barcode, or as a count of
 * units that each have their own code. The watched tracking mode picks the branch, and the values
 * of the other branch stay in the form, so switching back loses nothing. Scanned codes and the
 * text being typed also live in the form, where the schema and the submission can reach them. The
 * unit count is worked out on each render and never typed.
 */
import { Barcode, Calculator } from 'lucide-react'
import { useWatch } from 'react-hook-form'
import { formatCount } from '@/foundation/text/plural'
import { BARCODE_TYPES } from '@/services/products/barcode-types'
import type { InventoryItem } from '@/services/products/product-records'
import { NumberField, RadioField, SelectField } from '@/shared/forms/fields'
import { RequiredMark } from '@/ui/field'
import { countUnits, type ProductForm } from './product-form'
import { SharedBarcodeField } from './stock/shared-barcode-field'
import { UnitReceiver, type UnitWords } from './stock/unit-receiver'
import { useKnownUnitCount } from './stock/use-units'

/**
 * `as const` keeps each `value` a literal, so that the options match the tracking modes of the
 * form instead of being any string.
 */
const MODES = [
  { value: 'quantity', label: 'Quantity-based', hint: 'Manual count', icon: <Calculator /> },
  { value: 'barcode', label: 'Barcode-based', hint: 'Scan individual items', icon: <Barcode /> },
] as const

/**
 * Wording for the unit receiver; the shared barcode field borrows `ready`, so both scanners
 * announce themselves alike.
 */
const WORDS: UnitWords = {
  heading: 'Scan Barcodes to Receive Inventory',
  scannerOn: 'Scanner Active',
  scannerOff: 'Activate Scanner',
  ready: 'Scanner ready - Scan barcode now',
  listed: (count) => `Scanned Barcodes (${count} items):`,
  duplicate: (code) => `Barcode ${code} already exists`,
}

/** For stored products: what the books make of a new count. */
export const COUNT_HINT =
  'Count what customers took on an unpaid invoice as if it were still there: it leaves the stock once they pay. A lower count is booked as a loss, but within an hour of a delivery as less delivered; a higher one as found again, or delivered if it is more than was lost. So take off what went bad, and save, before you add new goods.'

export interface ProductStockFieldsProps {
  form: ProductForm
  storeId: string | null
  /**
   * Null or undefined means that a new product is being added, which changes the stock hint and
   * how units are counted.
   */
  product: InventoryItem | null | undefined
}

/** The tracking mode, with the fields that it needs. */
export function ProductStockFields({ form, storeId, product }: ProductStockFieldsProps) {
  // Watching these three renders the component again when one changes. Reading them with
  // `getValues` would leave the branch, the count and the typed text out of date.
  const [mode, scanned, typedCode] = useWatch({
    control: form.control,
    name: ['tracking_mode', 'scannedBarcodes', 'typedCode'],
  })
  // The hook is called as an argument, so it runs on every render, as hooks must, even for a new
  // product that ignores its result. A new product counts its scanned codes. A stored one takes
  // the known count; until that has loaded, it shows its stored stock if it is tracked by barcode,
  // and otherwise 0.
  const unitCount = countUnits(product, scanned, useKnownUnitCount(storeId, product?.variant_id))
  const isCoded = mode === 'barcode'
  // Used by both branches below, of which one is shown at a time, so the chosen format carries
  // over when the mode changes.
  const format = (
    <SelectField
      form={form}
      name="barcode_type"
      label="Barcode Format"
      hint="Select the barcode format type"
      options={BARCODE_TYPES}
      className="sm:max-w-64"
    />
  )
  // Going back to quantity fills in the unit count only for a product stored in barcode mode; in
  // other cases the number typed earlier stays. Typing in the stock field also sets `hasCount`,
  // even if the number ends up the same, because confirming a count differs from leaving it alone.
  // Codes are changed through a function applied to the form's latest list, so that quick scans in
  // a row don't overwrite each other.
  return (
    <div className="flex flex-col gap-4">
      <RadioField
        form={form}
        name="tracking_mode"
        label="Tracking Mode"
        required
        look="cards"
        options={MODES}
        onValueChange={(next) => {
          // Units may have been received or removed since the editor opened.
          if (next === 'quantity' && product?.tracking_mode === 'barcode') form.setValue('stock', unitCount)
        }}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        {isCoded ? (
          <div className="flex flex-col gap-1.5">
            <p className="font-medium text-ink text-sm">
              Stock Quantity
              <RequiredMark />
            </p>
            <p className="flex h-9 items-center rounded-lg border border-line bg-canvas px-3 tabular-nums">
              {formatCount(unitCount, 'item')}
            </p>
            <p className="text-ink-faint text-xs">Auto-calculated from scanned barcodes</p>
          </div>
        ) : (
          <NumberField
            form={form}
            name="stock"
            label="Stock Quantity"
            hint={
              product
                ? `${COUNT_HINT} To stop selling it online for a day, hide it there, and keep its count.`
                : 'For what is made to order, such as coffee, enter a busy day’s sales: cashiers can’t add any. For what you weigh or cut, enter price, cost and stock per 100 g or 10 g, or per half yard or 10 cm, as the till sells whole units.'
            }
            required
            min={0}
            placeholder="0"
            // A change event is not fired for the number that was there.
            onInput={() => form.setValue('hasCount', true, { shouldDirty: true })}
          />
        )}
        <NumberField
          form={form}
          name="threshold"
          label="Low Stock Alert"
          aside="(optional)"
          hint={isCoded && `Current stock: ${formatCount(unitCount, 'item')}`}
          min={0}
          placeholder="0"
        />
      </div>
      {isCoded ? (
        <>
          <UnitReceiver
            storeId={storeId}
            variantId={product?.variant_id}
            codes={scanned}
            onCodesChange={(next) =>
              form.setValue('scannedBarcodes', next(form.getValues('scannedBarcodes')), { shouldDirty: true })
            }
            text={typedCode}
            onTextChange={(text) => {
              // `setValue` doesn't validate by default, so an old message would stay beside the
              // new text if it weren't cleared here.
              form.clearErrors('typedCode')
              // Kept in the form rather than in local state, so that `typedCodeError` sees the
              // text when the form is validated.
              form.setValue('typedCode', text, { shouldDirty: true })
            }}
            error={form.formState.errors.typedCode?.message}
            words={WORDS}
          />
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
            form={form}
            name="barcode"
            typeName="barcode_type"
            label="UPC / EAN / GTIN"
            placeholder="Enter barcode (8-13 digits)"
            hint="Scan or manually enter the product barcode (6-14 characters)"
            ready={WORDS.ready}
            scannerOn="Scanner Active - Click to deactivate"
            scannerOff="Click to activate scanner"
            hasScanLabel
          />
          {format}
        </div>
      )}
    </div>
  )
}
