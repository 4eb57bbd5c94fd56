/*
 * Draws one line of a new return as a list item, with the product, the fields, the amounts, the
 * unit choice and the photos. The fields write straight into the shared form under the line's
 * index, while `line` carries the values from which the subtotal, the repair note and the unit
 * choice are worked out. Removing a photo is done here, by setting the line's `media`. Uploading
 * photos and removing the whole line are left to the callbacks.
 */
import { ImagePlus, Trash2, X } from 'lucide-react'
import { useRef } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { ControlField, NumberField, SelectField } from '@/shared/forms/fields'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { CheckboxList } from '@/ui/checkbox-list'
import { IconButton } from '@/ui/icon-button'
import { isRepairable, RETURN_CONDITIONS, RepairNote } from '../return-badges'
import {
  isComingBack,
  lineAmount,
  mustChooseUnits,
  type ReturnForm,
  type ReturnFormLine,
} from './return-form'

interface ReturnLineFieldsProps {
  form: ReturnForm
  /**
   * Position in the form's `items`. The field names are built from it, so it has to be the
   * position of `line` itself, or the inputs would change one line while the amounts show another.
   */
  index: number
  /**
   * The form's input values, so the quantity is null while its field is empty. The subtotal then
   * counts 1, as the placeholder says; at 0 it is 0.
   */
  line: ReturnFormLine
  /** The sale line whose photos are being uploaded. */
  uploadingId: string | undefined
  /**
   * Gets no value, as the field writes the condition into the form by its name.
   */
  onCondition: () => void
  /**
   * Never called with an empty list.
   */
  onPhotos: (files: File[]) => void
  onRemove: () => void
}

export function ReturnLineFields({
  form,
  index,
  line,
  uploadingId,
  onCondition,
  onPhotos,
  onRemove,
}: ReturnLineFieldsProps) {
  const { formatPrice } = useCurrency()
  // The file input is hidden, so the "Add photos" button opens its dialog through this ref.
  const picker = useRef<HTMLInputElement>(null)
  // A photo is known by its URL, both as list key and when it is removed, so the URLs within a
  // line have to be distinct.
  const { sold, media } = line
  // Only this line's button shows the upload, but the buttons of the other lines are disabled too:
  // they check for any `uploadingId`.
  const isUploading = uploadingId === sold.id
  // An amount that can't be edited, laid out with its label above so that it lines up with the
  // fields in the same grid.
  const figure = (label: string, amount: number) => (
    <div className="flex flex-col gap-1.5 sm:text-right">
      <span className="font-medium text-ink">{label}</span>
      <span className="tabular-nums sm:leading-9">{formatPrice(amount)}</span>
    </div>
  )

  // The quantity decides how unit codes appear. With 3 returnable units that all have codes, a
  // quantity of 3 lists them as text, while 2 asks which ones came back. An empty quantity counts
  // as 1, so it asks as well.
  return (
    <li className="flex flex-col gap-3 py-4 text-sm first:pt-0">
      <div className="flex items-start gap-3">
        <ProductPicture url={sold.image} />
        <div className="min-w-0 flex-1">
          <p className="font-medium text-ink">{sold.product_name}</p>
          <p className="text-ink-faint text-xs">
            {sold.sku && `SKU: ${sold.sku} · `}
            {`Bought ${sold.quantity} · returnable ${sold.returnable_quantity}`}
          </p>
          {sold.unit_codes.length > 0 && !mustChooseUnits(line) && (
            <p className="wrap-anywhere text-xs">{`Coming back: ${sold.unit_codes.join(', ')}`}</p>
          )}
        </div>
        <IconButton label={`Remove ${sold.product_name}`} icon={<Trash2 />} onClick={onRemove} />
      </div>
      <div className="grid grid-cols-2 gap-3 sm:grid-cols-4">
        <NumberField
          form={form}
          name={`items.${index}.quantity_returned`}
          label="Quantity"
          stepper
          min={0}
          max={sold.returnable_quantity}
          digits={sold.is_product ? 0 : 2}
          placeholder="1"
        />
        <SelectField
          form={form}
          name={`items.${index}.condition`}
          label="Condition"
          options={RETURN_CONDITIONS}
          onValueChange={onCondition}
        />
        {figure('Unit price', sold.unit_price)}
        {figure('Subtotal', lineAmount(line))}
      </div>
      {isRepairable(line.condition) && isComingBack(line) && <RepairNote />}
      {mustChooseUnits(line) && (
        <ControlField form={form} name={`items.${index}.unit_codes`} label="Which units came back?">
          {({ value, onValueChange }) => (
            <CheckboxList
              options={sold.unit_codes.map((code) => ({ value: code, label: code }))}
              value={value}
              onValueChange={onValueChange}
            />
          )}
        </ControlField>
      )}
      <div className="flex flex-wrap items-center gap-2">
        {media.map((url, at) => (
          <div key={url} className="flex items-center">
            <img src={url} alt={`Evidence ${at + 1}`} className="size-12 rounded-lg object-cover" />
            <IconButton
              size="sm"
              label={`Remove photo ${at + 1}`}
              icon={<X />}
              onClick={() =>
                form.setValue(
                  `items.${index}.media`,
                  media.filter((one) => one !== url),
                )
              }
            />
          </div>
        ))}
        <Button
          size="sm"
          icon={<ImagePlus />}
          busy={isUploading}
          disabled={uploadingId !== undefined}
          onClick={() => picker.current?.click()}
        >
          {isUploading ? 'Uploading…' : 'Add photos'}
        </Button>
        <span className="text-ink-faint text-xs">optional</span>
        <input
          ref={picker}
          type="file"
          hidden
          multiple
          accept="image/*"
          onChange={({ currentTarget }) => {
            // Copied into an array first, because the reset below empties the input's selection.
            if (currentTarget.files?.length) onPhotos([...currentTarget.files])
            // The same files can be chosen again.
            currentTarget.value = ''
          }}
        />
      </div>
    </li>
  )
}
