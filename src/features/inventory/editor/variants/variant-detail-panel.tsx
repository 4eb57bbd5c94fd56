/*
 * Shows what doesn't fit in a variant's table row and writes it back to the same form. The panel
 * watches the whole row by its position, yet sends its own edits through the change action by key,
 * so that a late upload or scan reaches the right row. The fields of the form kit are instead
 * bound to paths below that position. Two facts decide what appears: the tracking mode selects
 * between scanned units and one shared barcode, and a saved id selects between the full gallery
 * and a single image.
 */
import { Barcode, Calculator } from 'lucide-react'
import type { ReactNode } from 'react'
import { useWatch } from 'react-hook-form'
import { capitalize } from '@/foundation/text/words'
import { BARCODE_TYPES } from '@/services/products/barcode-types'
import { NumberField, RadioField, SelectField, TextField } from '@/shared/forms/fields'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { CONDITIONS } from '../conditions'
import { ImageField } from '../media/image-field'
import { ProductMediaManager } from '../media/product-media-manager'
import { SharedBarcodeField } from '../stock/shared-barcode-field'
import { UnitReceiver, type UnitWords } from '../stock/unit-receiver'
import { useKnownUnitCount } from '../stock/use-units'
import { optionKey } from './option-axes'
import type { RowActions } from './use-variant-rows'
import type { VariantRow, VariantsForm } from './variants-form'

const MODES = [
  { value: 'quantity', label: 'Quantity-based', icon: <Calculator /> },
  { value: 'barcode', label: 'Barcode-based', icon: <Barcode /> },
] as const

/**
 * Texts for receiving units one by one; the shared barcode field borrows the ready text as well.
 */
const WORDS: UnitWords = {
  heading: 'Scan barcodes to receive inventory',
  scannerOn: 'Scanner active',
  scannerOff: 'Activate scanner',
  ready: 'Scanner ready — scan barcode now',
  listed: (count) => `Scanned barcodes (${count} items):`,
  duplicate: (code) => `Barcode ${code} already exists for this variant`,
}

/**
 * Offered even on a row that has none of them, so that they can be filled in without being created
 * first.
 */
const USUAL_ATTRIBUTES = ['size', 'color', 'material', 'brand']
/** Attributes with a control of their own. */
const SPECIAL_ATTRIBUTES = ['condition', 'gtin']

/** The row's own attributes first, then the common ones that it lacks. */
function attributeNames(attributes: Record<string, string>): string[] {
  // Condition and GTIN are drawn separately below the list; left in, they would appear twice.
  const ownAttributes = Object.keys(attributes).filter((name) => !SPECIAL_ATTRIBUTES.includes(name))
  // The common names are compared with the keys of the row's own names, while the own names are
  // shown and written back just as they are stored.
  const ownKeys = ownAttributes.map(optionKey)
  // A new row, which has nothing but a condition, gets all four common names, from size to brand.
  return [...ownAttributes, ...USUAL_ATTRIBUTES.filter((name) => !ownKeys.includes(name))]
}

export interface VariantDetailPanelProps {
  form: VariantsForm
  /** The row's place in the field array. */
  at: number
  /**
   * Together with the row's id this selects whose stored units are counted.
   */
  storeId: string | null
  /**
   * Passed on to the gallery, which is shown only once the variant has an id.
   */
  productId: string | undefined
  /**
   * Takes a function as well as plain changes. The function form is for values built from the
   * current ones, such as a list of codes or the attributes.
   */
  change: RowActions['change']
  /** Uploads an image for a variant that is not saved yet. */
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
  form,
  at,
  storeId,
  productId,
  change: changeRow,
  upload,
}: VariantDetailPanelProps) {
  // This path follows the position, so it points to another variant as soon as rows above are
  // removed; it serves for rendering and for bound fields, while the edits below use the key.
  const name = `variants.${at}` as const
  const row = useWatch({ control: form.control, name })
  const isCoded = row.tracking_mode === 'barcode'
  // For changes that don't depend on the row's earlier values.
  const change = (changes: Partial<VariantRow>) => changeRow(row.key, changes)
  const storedCount = useKnownUnitCount(storeId, row.id)
  // The form's default values hold the row as it was opened, which tells how it was tracked before
  // any switch of the mode. A row added since then isn't found and counts as not tracked by
  // barcode.
  const openedRow = form.formState.defaultValues?.variants?.find((one) => one?.key === row.key)
  // The stored count matters only if the row was opened with barcode tracking; otherwise the codes
  // scanned in this form are the units. Three codes on a new row give 3, and none give null rather
  // than 0, so that a switch to quantity and back doesn't overwrite a typed stock with zero.
  const unitCount = openedRow?.tracking_mode === 'barcode' ? storedCount : row.scannedBarcodes.length || null
  // Attributes are named by the merchant, and a dot in a name would part the path of a field.
  const describe = (attribute: string, value: string) =>
    changeRow(row.key, (now) => ({ variant_attributes: { ...now.variant_attributes, [attribute]: value } }))
  // Codes and attributes are merged into the row as it is at the moment of the change, so two
  // scans in quick succession both stay. Switching to quantity copies the unit count into the
  // stock if there is one. In the gallery, a new primary image is copied to the row, and an empty
  // address counts as no upload. The condition box shows "new" for a row without one, but nothing
  // is written until somebody chooses. Errors of the typed code and the image are read from the
  // form by path, as those controls aren't bound to it.
  return (
    <div className="flex flex-col gap-6 rounded-lg border border-line bg-canvas p-4">
      <Part title="Inventory tracking">
        <RadioField
          form={form}
          name={`${name}.tracking_mode`}
          label="Inventory tracking"
          hideLabel
          look="segments"
          options={MODES}
          onValueChange={(mode) => {
            // The units scanned so far stay in the stock.
            if (mode === 'quantity' && unitCount !== null) change({ stock: unitCount })
          }}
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
            text={row.typedCode}
            onTextChange={(typedCode) => change({ typedCode })}
            error={form.getFieldState(`${name}.typedCode`).error?.message}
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
              form={form}
              name={`${name}.barcode`}
              typeName={`${name}.barcode_type`}
              label="Barcode number"
              placeholder="123456789012"
              ready={WORDS.ready}
              scannerOn="Scanner active"
              scannerOff="Scan barcode"
            />
          )}
          <SelectField
            form={form}
            name={`${name}.barcode_type`}
            label="Barcode format"
            hint={isCoded ? undefined : 'Auto-detected format (can be changed manually)'}
            options={BARCODE_TYPES}
            className="sm:max-w-64"
          />
        </div>
      </Part>
      {row.id ? (
        <ProductMediaManager
          productId={productId}
          variantId={row.id}
          initialPrimaryUrl={row.image.url}
          onPrimaryChange={(url) => change({ image: { url, isUploaded: url !== '' } })}
        />
      ) : (
        <Part title="Variant media">
          <ImageField
            label="Image"
            alt="Variant"
            image={row.image}
            onChange={(image) => change({ image })}
            upload={upload}
            error={form.getFieldState(`${name}.image`).error?.message}
            uploadLabel="Upload image"
            changeLabel="Change image"
            hint="Also shown for other sizes of this colour that have no image. Add one image now; the full multi-image gallery for this variant unlocks once you save the product."
          />
        </Part>
      )}
      <Part title="Attributes">
        <div className="grid items-start gap-4 sm:grid-cols-2 lg:grid-cols-4">
          {attributeNames(row.variant_attributes).map((attribute) => (
            <Field key={attribute} label={capitalize(attribute)}>
              <Input
                value={row.variant_attributes[attribute] ?? ''}
                placeholder={`Enter ${attribute}`}
                onValueChange={(value) => describe(attribute, value)}
              />
            </Field>
          ))}
          <Field label="GTIN">
            <Input
              value={row.variant_attributes.gtin ?? ''}
              placeholder="Global Trade Item Number"
              data-code
              onValueChange={(value) => describe('gtin', value)}
            />
          </Field>
          <Field label="Condition">
            <Select
              options={CONDITIONS}
              value={row.variant_attributes.condition ?? 'new'}
              onValueChange={(condition) => describe('condition', condition)}
            />
          </Field>
          <TextField
            form={form}
            name={`${name}.mpn`}
            label="MPN"
            placeholder="Manufacturer part number"
            data-code
          />
          <NumberField
            form={form}
            name={`${name}.weight_grams`}
            label="Weight (g)"
            min={0}
            placeholder="e.g. 500"
          />
          <TextField
            form={form}
            name={`${name}.dimensions_cm`}
            label="Dimensions (cm)"
            placeholder="e.g. 20x15x5"
          />
          <NumberField
            form={form}
            name={`${name}.threshold`}
            label="Low stock alert"
            min={0}
            placeholder="0"
          />
        </div>
      </Part>
    </div>
  )
}
