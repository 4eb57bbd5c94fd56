import { useQueryClient } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { ProductDetail } from '@/services/products/product-records'
import { DuplicateSkuError } from '@/services/products/product-service'
import type { Category } from '@/services/taxonomy/category-service'
import { type BlockDocument, blocksToHtml } from '@/shared/block-editor/block-document'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import type { ProductDetailsDraft, VariantDraft } from '../editor-submissions'
import { FormAlert, focusFirstError } from './form-alert'
import { useImageUploads } from './media/use-image-uploads'
import { knownUnitCount } from './stock/use-units'
import { storedDocument } from './text/use-description'
import { BeforeSaveContext, useSending } from './use-before-save'
import { useDraft } from './use-draft'
import { useScannerEnter } from './use-scanner-enter'
import { OptionAxesPanel } from './variants/option-axes-panel'
import { useRowActions } from './variants/use-variant-rows'
import { VariantDetailPanel } from './variants/variant-detail-panel'
import {
  countErrors,
  openVariantDetails,
  openVariantRows,
  type VariantDetailsDraft,
  type VariantRow,
  type VariantsErrors,
  validateProductVariants,
  variantsSubmission,
} from './variants/variant-rows'
import { VariantTable } from './variants/variant-table'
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
  if (!props.isOpen) return null
  return <VariantsForm key={props.product?.id} {...props} />
}

interface FormState {
  details: VariantDetailsDraft
  rows: VariantRow[]
  /** The text, once the merchant has changed it. */
  text: BlockDocument | null
}

const NO_ERRORS: VariantsErrors = { rows: new Map() }

function VariantsForm({
  onClose,
  onSubmit,
  product,
  categories,
  submitting = false,
}: ProductVariantsModalProps) {
  const { storeId } = useCurrentStore()
  const queryClient = useQueryClient()
  const [opened] = useState(
    (): FormState => ({ details: openVariantDetails(product), rows: openVariantRows(product), text: null }),
  )
  const { draft: form, change, latest } = useDraft(() => opened)
  const [storedText] = useState(() => storedDocument(product))
  const [errors, setErrors] = useState(NO_ERRORS)
  const [isFolded, setIsFolded] = useState(false)
  const [expanded, setExpanded] = useState<string | null>(null)
  const { waiting, isSending, send } = useSending(submit)
  const onKeyDown = useScannerEnter()
  const isBusy = submitting || isSending
  const isUnsaved = isBusy || form !== opened
  useUnsavedChangesGuard(isUnsaved)

  const actions = useRowActions(
    useCallback((next) => change((now) => ({ ...now, rows: next(now.rows) })), [change]),
  )
  const changeDetails = useCallback(
    (changes: Partial<VariantDetailsDraft>) =>
      change((now) => ({ ...now, details: { ...now.details, ...changes } })),
    [change],
  )
  const changeText = useCallback((text: BlockDocument) => change((now) => ({ ...now, text })), [change])
  const fold = useCallback(() => setIsFolded((now) => !now), [])
  const expand = useCallback((key: string) => setExpanded((now) => (now === key ? null : key)), [])
  const productId = product?.id
  const images = useImageUploads(
    storeId,
    productId,
    useCallback((_storedImage: string) => changeDetails({ _storedImage }), [changeDetails]),
  )
  const variantsSection = useRef<HTMLElement>(null)

  function addVariant() {
    flushSync(actions.add)
    // At the end of a long list it would be out of view.
    variantsSection.current?.querySelector<HTMLElement>('tbody > tr:last-child [data-sku]')?.focus()
  }

  function countStock(row: VariantRow): number {
    if (row.tracking_mode === 'quantity') return row.stock ?? 0
    return row.id
      ? (knownUnitCount(queryClient, storeId, row.id) ?? row.stock ?? 0)
      : row.scannedBarcodes.length
  }

  async function submit() {
    const { details, rows, text } = latest.current
    const found = validateProductVariants(details, rows, countStock, opened)
    flushSync(() => setErrors(found))
    if (countErrors(found) > 0) return focusFirstError()
    const submission = variantsSubmission(product, details, rows)
    const described = text ? { description: blocksToHtml(text), description_blocks: text } : {}
    try {
      await onSubmit({ ...submission.details, ...described }, submission.variants)
    } catch (failure) {
      // The page has shown the error; a duplicate SKU is also marked on its field.
      if (!(failure instanceof DuplicateSkuError)) return
      const taken = rows.find(({ sku }) => sku === failure.sku)
      if (taken) flushSync(() => setErrors({ rows: new Map([[taken.key, { sku: failure.message }]]) }))
      return focusFirstError()
    }
    images.keep([details, ...rows])
    onClose()
  }

  const showErrors = () => {
    setIsFolded(false)
    const hidden = [...errors.rows].find(([, { threshold, image }]) => threshold ?? image)
    if (hidden) setExpanded(hidden[0])
  }

  const title = !product
    ? 'Add New Product & Variants'
    : product.has_variants
      ? 'Edit Product & Variants'
      : 'Add Variants to Product'
  const [save, saving] = product
    ? ['Update Product & Variants', 'Updating…']
    : ['Add Product & Variants', 'Adding…']

  return (
    <Dialog
      size="xl"
      title={title}
      ignoresEscape
      guarded={isUnsaved}
      onClose={() => !submitting && onClose()}
      onSubmit={send}
      footer={
        <>
          <FormAlert count={countErrors(errors)} onShow={showErrors} />
          <Button variant="ghost" disabled={submitting} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" busy={isBusy}>
            {isBusy ? saving : save}
          </Button>
        </>
      }
    >
      <BeforeSaveContext value={waiting}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the fields. */}
        <div className="flex flex-col gap-5" onKeyDown={onKeyDown}>
          <VariantsProductBlock
            details={form.details}
            text={form.text ?? storedText}
            errors={errors}
            storeId={storeId}
            categories={categories}
            isFolded={isFolded}
            onFold={fold}
            onChange={changeDetails}
            onTextChange={changeText}
            upload={images.uploadPrimaryImage}
          />
          <OptionAxesPanel variants={form.rows} onGenerate={actions.replace} />
          <section ref={variantsSection} aria-label="Variants" className="flex flex-col gap-3">
            <div className="flex items-center justify-between gap-3">
              <h3 className="font-semibold text-ink text-sm">Variants</h3>
              <Button size="sm" icon={<Plus />} onClick={addVariant}>
                Add Variant
              </Button>
            </div>
            {product && !product.has_variants && (
              <Notice>
                {`Converting "${product.name}" to variants. The first row holds your existing product data.`}
              </Notice>
            )}
            <VariantTable
              rows={form.rows}
              errors={errors.rows}
              storeId={storeId}
              actions={actions}
              expanded={expanded}
              onExpand={expand}
              renderDetails={(row) => (
                <VariantDetailPanel
                  row={row}
                  errors={errors.rows.get(row.key)}
                  storeId={storeId}
                  productId={productId}
                  change={actions.change}
                  upload={images.uploadForLater}
                />
              )}
            />
          </section>
        </div>
      </BeforeSaveContext>
    </Dialog>
  )
}
