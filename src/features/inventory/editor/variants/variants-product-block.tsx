import { memo, useId } from 'react'
import type { BlockDocument } from '@/shared/block-editor/block-document'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { CategoryFields, type CategoryFieldsProps } from '../category-fields'
import { ListingFields } from '../listing-fields'
import { ImageField } from '../media/image-field'
import { OnlineSwitch } from '../online-switch'
import { DescriptionField } from '../text/description-field'
import type { VariantDetailsDraft, VariantsErrors } from './variant-rows'

export interface VariantsProductBlockProps extends Pick<CategoryFieldsProps, 'storeId' | 'categories'> {
  details: VariantDetailsDraft
  /** The text as it is now; read when the block opens. */
  text: BlockDocument
  errors: Pick<VariantsErrors, 'name' | 'category' | 'image'>
  isFolded: boolean
  onFold: () => void
  onChange: (changes: Partial<VariantDetailsDraft>) => void
  onTextChange: (text: BlockDocument) => void
  upload: (file: File) => Promise<string>
}

/** What all variants of a product share. */
export const VariantsProductBlock = memo(function VariantsProductBlock(props: VariantsProductBlockProps) {
  const { details, categories, isFolded, onFold } = props
  const id = useId()
  const category = categories.find((one) => one.id === details.category)?.name
  return (
    <section aria-labelledby={id} className="rounded-xl border border-line">
      <h3>
        <button
          type="button"
          aria-expanded={!isFolded}
          onClick={onFold}
          className="focus-ring-inside tap-height flex w-full items-center justify-between gap-3 rounded-xl px-4 py-2.5 text-left text-sm"
        >
          <span id={id} className="font-semibold text-ink">
            Product details
          </span>
          <span className="text-brand-700">{isFolded ? 'Configure' : 'Hide'}</span>
        </button>
      </h3>
      {isFolded ? (
        <p className="truncate px-4 pb-3 text-ink-soft text-sm">
          {[details.name || 'Unnamed product', category, details.brand].filter(Boolean).join(' · ')}
        </p>
      ) : (
        <Fields {...props} />
      )}
    </section>
  )
})

function Fields({
  details,
  text,
  errors,
  storeId,
  categories,
  onChange,
  onTextChange,
  upload,
}: VariantsProductBlockProps) {
  return (
    <div className="grid items-start gap-4 border-line-soft border-t p-4 sm:grid-cols-2">
      <Field label="Product Name" required error={errors.name}>
        <Input
          value={details.name}
          placeholder="Enter product name"
          autoComplete="off"
          onValueChange={(name) => onChange({ name })}
        />
      </Field>
      <CategoryFields
        storeId={storeId}
        categories={categories}
        category={details.category}
        subcategory={details.subcategory}
        onChange={onChange}
        error={errors.category}
        subcategoryPlaceholder="Select subcategory"
        allowClear
      />
      <Field label="Brand">
        <Input
          value={details.brand}
          placeholder="e.g., Apple, Samsung, Nike"
          onValueChange={(brand) => onChange({ brand })}
        />
      </Field>
      <div className="sm:col-span-2">
        <OnlineSwitch
          checked={details.is_online_enabled}
          onChange={(is_online_enabled) => onChange({ is_online_enabled })}
        />
      </div>
      <ListingFields values={details} onChange={onChange} />
      <div className="sm:col-span-2">
        <ImageField
          label="Product Image"
          alt="Product"
          image={details.image}
          isUploaded={details.hasUploadedImage}
          onChange={(image, hasUploadedImage) => onChange({ image, hasUploadedImage })}
          upload={upload}
          error={errors.image}
          hint="One image per product. Upload or paste a URL (JPEG, PNG, GIF, WebP, max 5MB)."
        />
      </div>
      <div className="min-w-0 sm:col-span-2">
        <DescriptionField description={{ document: text }} onChange={onTextChange} />
      </div>
    </div>
  )
}
