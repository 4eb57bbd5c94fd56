import { Barcode, Calculator } from 'lucide-react'
import type { ReactNode } from 'react'
import { capitalize } from '@/foundation/text/words'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { NumberInput } from '@/ui/number-input'
import { RadioGroup } from '@/ui/radio-group'
import { ConditionField } from '../condition-field'
import { ImageField } from '../media/image-field'
import { ProductMediaManager } from '../media/product-media-manager'
import { BarcodeFormatField } from '../stock/barcode-format-field'
import { SharedBarcodeField } from '../stock/shared-barcode-field'
import { UnitReceiver, type UnitWords } from '../stock/unit-receiver'
import type { RowActions } from './use-variant-rows'
import type { RowErrors, VariantRow } from './variant-rows'

const MODES = [
  { value: 'quantity', label: 'Quantity-based', icon: <Calculator /> },
  { value: 'barcode', label: 'Barcode-based', icon: <Barcode /> },
] as const

const WORDS: UnitWords = {
  heading: 'Scan barcodes to receive inventory',
  scannerOn: 'Scanner active',
  scannerOff: 'Activate scanner',
  ready: 'Scanner ready — scan barcode now',
  listed: (count) => `Scanned barcodes (${count} items):`,
  duplicate: (code) => `Barcode ${code} already exists for this variant`,
}

const USUAL_ATTRIBUTES = ['size', 'color', 'material', 'brand']
/** Attributes with a control of their own. */
const SPECIAL_ATTRIBUTES = ['condition', 'gtin']

/** The row's own options first, then the usual ones that it doesn't have. */
function attributeNames(attributes: Record<string, string>): string[] {
  const own = Object.keys(attributes).filter((name) => !SPECIAL_ATTRIBUTES.includes(name))
  const taken = own.map((name) => name.toLowerCase())
  return [...own, ...USUAL_ATTRIBUTES.filter((name) => !taken.includes(name))]
}

export interface VariantDetailPanelProps {
  row: VariantRow
  errors: RowErrors | undefined
  storeId: string | null
  productId: string | undefined
  change: RowActions['change']
  /** Stores a picture of a variant that is not saved yet. */
  upload: (file: File) => Promise<string>
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3">
      <h4 className="font-semibold text-ink text-sm">{title}</h4>
      {children}
    </section>
  )
}

/** One variant's stock tracking, images and attributes. */
export function VariantDetailPanel({
  row,
  errors,
  storeId,
  productId,
  change: changeRow,
  upload,
}: VariantDetailPanelProps) {
  const isCoded = row.tracking_mode === 'barcode'
  const change = (changes: Partial<VariantRow>) => changeRow(row.key, changes)
  const describe = (name: string, value: string) =>
    changeRow(row.key, (now) => ({ variant_attributes: { ...now.variant_attributes, [name]: value } }))
  return (
    <div className="flex flex-col gap-6 rounded-lg border border-line bg-canvas p-4">
      <Part title="Inventory tracking">
        <RadioGroup
          look="segments"
          aria-label="Inventory tracking"
          options={MODES}
          value={row.tracking_mode}
          onValueChange={(tracking_mode) => change({ tracking_mode })}
        />
        <p className="text-ink-soft text-sm">
          {isCoded
            ? 'Stock is the count of scanned barcodes below.'
            : 'Enter stock manually in the table; an optional lookup barcode speeds up checkout.'}
        </p>
        {isCoded ? (
          <UnitReceiver
            storeId={storeId}
            variantId={row.id}
            codes={row.scannedBarcodes}
            onCodesChange={(next) =>
              changeRow(row.key, (now) => ({ scannedBarcodes: next(now.scannedBarcodes) }))
            }
            words={WORDS}
          />
        ) : (
          <div>
            <h5 className="font-medium text-ink text-sm">Scan code / barcode (optional)</h5>
            <p className="mt-0.5 text-pretty text-ink-soft text-sm">
              The shared code (UPC, EAN or other GTIN) printed on every unit of this variant — scan it at
              checkout to look the variant up. One code for all units; switch to Barcode tracking to track
              each unit.
            </p>
          </div>
        )}
        <div className="grid items-start gap-4 sm:grid-cols-2">
          {!isCoded && (
            <SharedBarcodeField
              label="Barcode number"
              placeholder="123456789012"
              ready={WORDS.ready}
              scannerOn="Scanner active"
              scannerOff="Scan barcode"
              value={row.barcode}
              onChange={(barcode, type) => change({ barcode, ...(type && { barcode_type: type }) })}
            />
          )}
          <BarcodeFormatField
            label="Barcode format"
            hint={isCoded ? undefined : 'Auto-detected format (can be changed manually)'}
            value={row.barcode_type}
            onChange={(barcode_type) => change({ barcode_type })}
          />
        </div>
      </Part>
      {row.id ? (
        <ProductMediaManager
          productId={productId}
          variantId={row.id}
          initialPrimaryUrl={row.image}
          onPrimaryChange={(image) => change({ image })}
        />
      ) : (
        <Part title="Variant media">
          <ImageField
            label="Image"
            alt="Variant"
            image={row.image}
            isUploaded={row.hasUploadedImage}
            onChange={(image, hasUploadedImage) => change({ image, hasUploadedImage })}
            upload={upload}
            error={errors?.image}
            uploadLabel="Upload image"
            changeLabel="Change image"
            hint="Add one image now; the full multi-image gallery for this variant unlocks once you save the product."
          />
        </Part>
      )}
      <Part title="Attributes">
        <div className="grid items-start gap-4 sm:grid-cols-2 lg:grid-cols-4">
          {attributeNames(row.variant_attributes).map((name) => (
            <Field key={name} label={capitalize(name)}>
              <Input
                value={row.variant_attributes[name] ?? ''}
                placeholder={`Enter ${name}`}
                onValueChange={(value) => describe(name, value)}
              />
            </Field>
          ))}
          <Field label="GTIN">
            <Input
              value={row.variant_attributes.gtin ?? ''}
              placeholder="Global Trade Item Number"
              onValueChange={(value) => describe('gtin', value)}
            />
          </Field>
          <ConditionField
            value={row.variant_attributes.condition ?? 'new'}
            onChange={(condition) => describe('condition', condition)}
          />
          <Field label="MPN">
            <Input
              value={row.mpn}
              placeholder="Manufacturer part number"
              onValueChange={(mpn) => change({ mpn })}
            />
          </Field>
          <Field label="Weight (g)">
            <NumberInput
              min={0}
              value={row.weight_grams}
              placeholder="e.g. 500"
              onValueChange={(weight_grams) => change({ weight_grams })}
            />
          </Field>
          <Field label="Dimensions (cm)">
            <Input
              value={row.dimensions_cm}
              placeholder="e.g. 20x15x5"
              onValueChange={(dimensions_cm) => change({ dimensions_cm })}
            />
          </Field>
          <Field label="Low stock alert" error={errors?.threshold}>
            <NumberInput
              min={0}
              value={row.threshold}
              placeholder="0"
              onValueChange={(threshold) => change({ threshold })}
            />
          </Field>
        </div>
      </Part>
    </div>
  )
}
