import { useQueryClient } from '@tanstack/react-query'
import { Boxes, Globe, ImageIcon, Info, ListPlus, Package, Tag } from 'lucide-react'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { InventoryItem } from '@/services/products/product-records'
import { DuplicateSkuError } from '@/services/products/product-service'
import type { Category } from '@/services/taxonomy/category-service'
import { type BlockDocument, blocksToHtml } from '@/shared/block-editor/block-document'
import {
  CustomFieldsPanel,
  type CustomFieldsPanelHandle,
  type CustomFieldsPanelProps,
} from '@/shared/custom-fields/custom-fields-panel'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import type { ProductFormSubmission } from '../editor-submissions'
import { CollapsibleFormSection } from './collapsible-form-section'
import { FormAlert, focusFirstError } from './form-alert'
import { ProductMediaTab } from './media/product-media-tab'
import { useImageUploads } from './media/use-image-uploads'
import { ProductBasics, ProductPricing } from './product-basics'
import {
  openProductDraft,
  type ProductDraft,
  type ProductErrors,
  productSubmission,
  validateProductForm,
} from './product-form'
import { ProductImageField } from './product-image-field'
import { ProductOnlineFields } from './product-online-fields'
import { ProductStockFields } from './product-stock-fields'
import { knownUnitCount, useKnownUnitCount } from './stock/use-units'
import { DescriptionField } from './text/description-field'
import { useDescription } from './text/use-description'
import { BeforeSaveContext, useSending } from './use-before-save'
import { useDraft } from './use-draft'
import { useScannerEnter } from './use-scanner-enter'

export interface ProductFormModalProps {
  isOpen: boolean
  onClose: () => void
  /** Saves and reports the result. On failure the editor stays open with its input. */
  onSubmit: (form: ProductFormSubmission) => Promise<void>
  /** The catalogue row of the product to change; without one a product is added. */
  product?: InventoryItem | null
  /** All of the store's, including inactive ones. */
  categories: readonly Pick<Category, 'id' | 'name' | 'active'>[]
  submitting?: boolean
  customFieldProps?: CustomFieldsPanelProps
}

/** Creates or edits a simple product. */
export function ProductFormModal(props: ProductFormModalProps) {
  if (!props.isOpen) return null
  return <ProductForm key={props.product?.variant_id} {...props} />
}

const TABS = [
  { value: 'details', label: 'Details' },
  { value: 'media', label: 'Media & Assets' },
] as const

interface FormState {
  draft: ProductDraft
  /** As it is stored. */
  loaded: ProductDraft
  /** The units of a new product. */
  codes: string[]
  /** The text, once the merchant has changed it. */
  text: BlockDocument | null
}

function loadProductForm(product: InventoryItem | null | undefined): FormState {
  const draft = openProductDraft(product)
  return { draft, loaded: draft, codes: [], text: null }
}

const isChanged = ({ draft, loaded, codes, text }: FormState) =>
  JSON.stringify(draft) !== JSON.stringify(loaded) || text !== null || codes.length > 0

function ProductForm({
  onClose,
  onSubmit,
  product,
  categories,
  submitting = false,
  customFieldProps,
}: ProductFormModalProps) {
  const { storeId } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const queryClient = useQueryClient()
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('details')
  const [collapsed, setCollapsed] = useState<Record<string, boolean>>({})
  const [errors, setErrors] = useState<ProductErrors>({})
  const { draft: form, change, latest } = useDraft(() => loadProductForm(product))
  const { waiting, isSending, send } = useSending(submitProductForm)
  const ownFields = useRef<CustomFieldsPanelHandle>(null)
  const description = useDescription(product?.product_id)
  const onKeyDown = useScannerEnter()
  const knownUnits = useKnownUnitCount(storeId, product?.variant_id)
  const isBusy = submitting || isSending
  const isUnsaved = isBusy || isChanged(form)
  useUnsavedChangesGuard(isUnsaved)

  const { draft } = form
  const fields = {
    draft,
    errors,
    onChange: (changes: Partial<ProductDraft>) =>
      change((now) => ({ ...now, draft: { ...now.draft, ...changes } })),
  }
  /** For a picture that is stored already, so that a save doesn't write it again. */
  const takeStoredImage = (image: string) =>
    change((now) => {
      const stored = { image, hasUploadedImage: image !== '' }
      return { ...now, draft: { ...now.draft, ...stored }, loaded: { ...now.loaded, ...stored } }
    })

  const images = useImageUploads(storeId, product?.product_id, takeStoredImage)

  const countUnits = (codes: readonly string[], known: number | null) =>
    product ? (known ?? (product.tracking_mode === 'barcode' ? product.stock : 0)) : codes.length

  function showAllFields() {
    setTab('details')
    setCollapsed({})
  }

  async function submitProductForm() {
    const now = latest.current
    const known = product ? knownUnitCount(queryClient, storeId, product.variant_id) : null
    const unitCount = countUnits(now.codes, known)
    const found = validateProductForm(now.draft, now.loaded, unitCount)
    flushSync(() => setErrors(found))
    if (Object.keys(found).length > 0) return focusFirstError()
    // They have their own button, but saving the product saves them too.
    if (ownFields.current && !(await ownFields.current.save())) {
      flushSync(showAllFields)
      return focusFirstError()
    }
    const { text } = now
    const submission = productSubmission({
      draft: now.draft,
      loaded: now.loaded,
      product,
      described: text ? { description: blocksToHtml(text), description_blocks: text } : {},
      unitCodes: now.codes,
      unitCount,
      formatPrice,
    })
    try {
      await onSubmit(submission)
    } catch (failure) {
      // The page has shown the error; a duplicate SKU is also marked on its field.
      flushSync(() => setErrors(failure instanceof DuplicateSkuError ? { sku: failure.message } : {}))
      return focusFirstError()
    }
    images.keep([submission])
    onClose()
  }

  const section = (sectionKey: string) => ({
    sectionKey,
    collapsed,
    onToggle: (key: string) => setCollapsed((now) => ({ ...now, [key]: !now[key] })),
  })
  const [save, saving] = product ? ['Update Product', 'Updating…'] : ['Add Product', 'Adding…']

  return (
    <Dialog
      size="lg"
      title={product ? 'Edit Product' : 'Add New Product'}
      ignoresEscape
      guarded={isUnsaved}
      onClose={() => !submitting && onClose()}
      onSubmit={send}
      footer={
        <>
          <FormAlert count={Object.keys(errors).length} onShow={showAllFields} />
          <Button variant="ghost" disabled={submitting} onClick={onClose}>
            Cancel
          </Button>
          <Button
            className="max-sm:hidden"
            disabled={isBusy}
            onClick={() => setTab(tab === 'details' ? 'media' : 'details')}
          >
            {tab === 'details' ? 'Continue to media →' : '← Back to details'}
          </Button>
          <Button type="submit" variant="primary" busy={isBusy}>
            {isBusy ? saving : save}
          </Button>
        </>
      }
    >
      <BeforeSaveContext value={waiting}>
        <Tabs
          label="Parts of the product"
          items={TABS}
          value={tab}
          onValueChange={setTab}
          className="[&>[role=tablist]]:sticky [&>[role=tablist]]:-top-0.5 [&>[role=tablist]]:z-10 [&>[role=tablist]]:bg-surface"
        >
          <TabPanel value="details" keepsContents>
            {/* biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the fields. */}
            <div className="flex flex-col gap-4" onKeyDown={onKeyDown}>
              <CollapsibleFormSection {...section('basic')} title="Basic information" icon={<Package />}>
                <ProductBasics {...fields} storeId={storeId} categories={categories} />
              </CollapsibleFormSection>
              <CollapsibleFormSection {...section('pricing')} title="Pricing & margins" icon={<Tag />}>
                <ProductPricing {...fields} />
              </CollapsibleFormSection>
              <CollapsibleFormSection {...section('online')} title="Online & storefront" icon={<Globe />}>
                <ProductOnlineFields {...fields} />
              </CollapsibleFormSection>
              <CollapsibleFormSection {...section('inventory')} title="Inventory tracking" icon={<Boxes />}>
                <ProductStockFields
                  {...fields}
                  storeId={storeId}
                  variantId={product?.variant_id}
                  codes={form.codes}
                  onCodesChange={(next) => change((now) => ({ ...now, codes: next(now.codes) }))}
                  unitCount={countUnits(form.codes, knownUnits)}
                />
              </CollapsibleFormSection>
              <CollapsibleFormSection {...section('media')} title="Media" icon={<ImageIcon />}>
                <ProductImageField {...fields} upload={images.uploadPrimaryImage} />
              </CollapsibleFormSection>
              <CollapsibleFormSection {...section('additional')} title="Additional info" icon={<Info />}>
                <div className="flex flex-col gap-4">
                  <DescriptionField
                    description={form.text ? { ...description, document: form.text } : description}
                    onChange={(text) => change((now) => ({ ...now, text }))}
                  />
                  <Field label="Brand" hint="Brand name for product feeds (Google Shopping, Meta)">
                    <Input
                      value={draft.brand}
                      placeholder="e.g., Apple, Samsung, Nike"
                      onValueChange={(brand) => fields.onChange({ brand })}
                    />
                  </Field>
                </div>
              </CollapsibleFormSection>
              {customFieldProps && (
                <CollapsibleFormSection
                  {...section('customFields')}
                  title="Your own fields"
                  icon={<ListPlus />}
                  keepsContents
                >
                  <CustomFieldsPanel {...customFieldProps} ref={ownFields} title="" />
                </CollapsibleFormSection>
              )}
            </div>
          </TabPanel>
          <TabPanel value="media">
            <ProductMediaTab
              productId={product?.product_id}
              initialPrimaryUrl={form.loaded.image}
              categoryName={categories.find(({ id }) => id === draft.category)?.name}
              onPrimaryChange={takeStoredImage}
            />
          </TabPanel>
        </Tabs>
      </BeforeSaveContext>
    </Dialog>
  )
}
