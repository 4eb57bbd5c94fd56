/*
 * Edits a product together with its variants in one dialog, for adding, changing or converting a
 * product without variants. The opened form serves as both the default values and the first stored
 * values; the schema compares input with the latter through a ref. Submission first settles
 * pending work, then builds the details and variants, waits for the save, and closes only if it
 * succeeded. Uploads can move the stored image forward while the dialog is open. Row keys and row
 * actions come from one hook and are shared by the table, the generator and the error handling.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useCurrentStore } from '@/foundation/store/use-store'
import { pricesOfSizes } from '@/services/products/online-price'
import type { ProductDetail } from '@/services/products/product-records'
import { DuplicateSkuError } from '@/services/products/product-service'
import type { Category } from '@/services/taxonomy/category-service'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { RejectedProductNotice } from '@/shared/marketplace/rejected-product-notice'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import type { ProductDetailsDraft, VariantDraft } from '../editor-submissions'
import { EditorDialog } from './editor-dialog'
import { useImageUploads } from './media/use-image-uploads'
import { NEW_COST_HINT } from './product-basics'
import { COUNT_HINT } from './product-stock-fields'
import { knownUnitCount } from './stock/use-units'
import { storedDescription } from './text/use-description'
import { usePendingWork } from './use-before-save'
import { OptionAxesPanel } from './variants/option-axes-panel'
import { useVariantRows } from './variants/use-variant-rows'
import { VariantDetailPanel } from './variants/variant-detail-panel'
import { VariantTable } from './variants/variant-table'
import { openedVariants, type VariantRow, variantsSchema, variantsSubmission } from './variants/variants-form'
import { VariantsProductBlock } from './variants/variants-product-block'

export interface ProductVariantsModalProps {
  isOpen: boolean
  onClose: () => void
  /** Saves and reports the result. On failure the editor stays open with its input. */
  onSubmit: (details: ProductDetailsDraft, variants: VariantDraft[]) => Promise<void>
  /** As `getProductById` reads it; without one a product is added. */
  product?: ProductDetail | null
  /** All of the store's, including inactive ones. */
  categories: readonly Pick<Category, 'id' | 'name' | 'active'>[]
  submitting?: boolean
}

/** Adds a product with its variants, or changes one. */
export function ProductVariantsModal(props: ProductVariantsModalProps) {
  // Returning null unmounts the form, so closing drops all input and the next opening starts from
  // the product.
  if (!props.isOpen) return null
  // The form reads the product once, in its state initialisers. The key makes another product
  // mount a new form instead of showing the previous one's values.
  return <VariantsForm key={props.product?.id} {...props} />
}

function VariantsForm({
  onClose,
  onSubmit,
  product,
  categories,
  submitting = false,
}: ProductVariantsModalProps) {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  const [isFolded, setIsFolded] = useState(false)
  // Holds a single row key, so one row at most has its details open.
  const [expanded, setExpanded] = useState<string | null>(null)
  const [description] = useState(() => storedDescription(product))
  const { pendingWork, closing, settle } = usePendingWork()
  const [openedForm] = useState(() => openedVariants(product))
  // A ref, because validation and submission must see the latest stored image at the moment they
  // run, without a new render or a new schema.
  const storedForm = useRef(openedForm)
  // Computed once on opening, so the prices don't shift while rows are edited; undefined for a new
  // product.
  const [pricesOfOthers] = useState(() => (product ? pricesOfSizes(product) : undefined))

  // Counts a row outside of rendering, where a hook per row couldn't be used. A manual count that
  // is blank is 0. A saved row with codes takes the known unit count, else its stored stock: with
  // none known and a stock of 7, it gives 7. A row not saved yet has just the codes scanned into
  // it.
  function countStock(row: VariantRow): number {
    if (row.tracking_mode === 'quantity') return row.stock ?? 0
    return row.id
      ? (knownUnitCount(queryClient, storeId, row.id) ?? row.stock ?? 0)
      : row.scannedBarcodes.length
  }

  const form = useZodForm({
    schema: variantsSchema({ stored: () => storedForm.current, countStock }),
    defaultValues: openedForm,
    beforeSubmit: settle,
    // `images` is declared further down, which works because this callback runs after the render
    // has finished.
    onSubmit: async (input) => {
      const { details, variants } = variantsSubmission(product, input, storedForm.current.image.url)
      await onSubmit(details, variants).catch((error: unknown) => {
        if (error instanceof DuplicateSkuError) {
          // The index is used as the form's row number, so `variantsSubmission` must keep the rows
          // in order. If no submitted variant has the SKU, the result is -1 and no row is marked.
          const at = variants.findIndex(({ sku }) => sku === error.sku)
          if (at >= 0) form.setError(`variants.${at}.sku`, { message: error.message })
        }
        // Thrown again so that a failed save never reaches the lines below: the dialog stays open
        // with its input, and the images aren't marked as kept.
        throw error
      })
      images.keep([details, ...variants])
      onClose()
    },
  })
  const { keys, actions } = useVariantRows(form)
  const variantsSection = useRef<HTMLElement>(null)

  const productId = product?.id
  // Makes an uploaded image the new baseline. Resetting this one field with a new default leaves
  // it unchanged in the form's eyes, while edits to other fields remain.
  const takeStoredImage = (url: string) => {
    const image = { url, isUploaded: true }
    // Copied, not altered in place, since the ref starts out as the same object as `openedForm`,
    // which also supplies the default values.
    storedForm.current = { ...storedForm.current, image }
    form.resetField('image', { defaultValue: image })
  }
  const images = useImageUploads(storeId, productId, takeStoredImage, closing.signal)

  // Asking for the open row closes it. The updater gets the current key itself, so the callback
  // needs no dependencies and stays the same between renders.
  const expand = useCallback((key: string) => setExpanded((now) => (now === key ? null : key)), [])
  function addVariant() {
    // Renders the new row at once. Without `flushSync` the query below would still find the former
    // last row and focus its SKU.
    flushSync(actions.add)
    // At the end of a long list it would be out of view.
    variantsSection.current?.querySelector<HTMLElement>('tbody > tr:last-child [data-sku]')?.focus()
  }
  // Brings errors into view by unfolding the product block and opening the first row with an error
  // in its threshold, image or typed code. A row with only other errors, such as a duplicate SKU,
  // is not opened.
  function showErrors() {
    setIsFolded(false)
    const { errors } = form.formState
    // Keys and row errors share the same index: an error at `variants[2]` belongs to the third
    // key. Rows without errors have no entry, hence the optional access.
    const invalidKey = keys.find((_, at) => {
      const hidden = errors.variants?.[at]
      return hidden?.threshold ?? hidden?.image ?? hidden?.typedCode
    })
    if (invalidKey) setExpanded(invalidKey)
  }

  const title = !product
    ? 'Add New Product & Variants'
    : product.has_variants
      ? 'Edit Product & Variants'
      : 'Add Variants to Product'

  return (
    <EditorDialog
      {...{ form, pendingWork, closing, submitting, onClose, title }}
      size="xl"
      submitLabel={product ? 'Update Product & Variants' : 'Add Product & Variants'}
      pendingLabel={product ? 'Updating…' : 'Adding…'}
      onShowErrors={showErrors}
    >
      {product && <RejectedProductNotice productId={product.id} />}
      <VariantsProductBlock
        form={formPart(form)}
        description={description}
        storeId={storeId}
        categories={categories}
        isFolded={isFolded}
        onFold={() => setIsFolded(!isFolded)}
        upload={images.uploadPrimaryImage}
      />
      <OptionAxesPanel form={form} onGenerate={actions.replace} />
      <section ref={variantsSection} aria-label="Variants" className="flex flex-col gap-3">
        <div className="flex items-center justify-between gap-3">
          <h3 className="font-semibold text-ink text-sm">Variants</h3>
          <Button size="sm" icon={<Plus />} onClick={addVariant}>
            Add Variant
          </Button>
        </div>
        <p className="text-pretty text-ink-soft text-sm">
          {product ? `Stock: ${COUNT_HINT}` : `Cost: ${NEW_COST_HINT}`}
        </p>
        {product && !product.has_variants && (
          <Notice>
            {`Converting "${product.name}" to variants. The first row holds your existing product data.`}
          </Notice>
        )}
        <VariantTable
          form={form}
          keys={keys}
          pricesOfOthers={pricesOfOthers}
          storeId={storeId}
          actions={actions}
          expanded={expanded}
          onExpand={expand}
          renderDetails={(at) => (
            <VariantDetailPanel
              form={form}
              at={at}
              storeId={storeId}
              productId={productId}
              change={actions.change}
              upload={images.uploadForLater}
            />
          )}
        />
      </section>
    </EditorDialog>
  )
}
