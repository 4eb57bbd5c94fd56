/*
 * Runs the editor for a simple product, from loading its values to handing a submission to the
 * caller. The form holds what the user types, while `storedForm` holds what the product is known
 * to have; validation and the submission compare against the latter. Images and gallery changes
 * are saved while the editor is open, so they update both through `takeStoredImage`. A submit
 * saves the custom fields first, then the product, then releases the uploaded images and closes.
 * Any failure on the way leaves the editor open.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Boxes, Globe, ImageIcon, Info, ListPlus, Package, Tag } from 'lucide-react'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { InventoryItem } from '@/services/products/product-records'
import { DuplicateSkuError } from '@/services/products/product-service'
import type { Category } from '@/services/taxonomy/category-service'
import {
  CustomFieldsPanel,
  type CustomFieldsPanelHandle,
  type CustomFieldsPanelProps,
} from '@/shared/custom-fields/custom-fields-panel'
import { TextField } from '@/shared/forms/fields'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { RejectedProductNotice } from '@/shared/marketplace/rejected-product-notice'
import { Button } from '@/ui/button'
import { TabPanel, Tabs } from '@/ui/tabs'
import type { ProductFormSubmission } from '../editor-submissions'
import { CollapsibleFormSection } from './collapsible-form-section'
import { EditorDialog } from './editor-dialog'
import { ProductMediaTab } from './media/product-media-tab'
import { useImageUploads } from './media/use-image-uploads'
import { ProductBasics, ProductPricing } from './product-basics'
import { countUnits, loadProductForm, productSchema, productSubmission } from './product-form'
import { ProductImageField } from './product-image-field'
import { ProductOnlineFields } from './product-online-fields'
import { ProductStockFields } from './product-stock-fields'
import { CodeTakerContext, type TakeCode } from './stock/use-scanner-switch'
import { knownUnitCount, useKnownUnitCount } from './stock/use-units'
import { DescriptionField } from './text/description-field'
import { useDescription } from './text/use-description'
import { usePendingWork } from './use-before-save'

/**
 * The caller controls opening and saving: this component calls `onClose` after a successful save
 * but doesn't hide itself.
 */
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
  // Unmounting on close discards all input, so each opening starts from the product again. It also
  // triggers the cleanup of images that were uploaded but not saved.
  if (!props.isOpen) return null
  // The key gives another product a fresh form; otherwise the state of the first would stay, as it
  // is set up only once.
  return <ProductForm key={props.product?.variant_id} {...props} />
}

/**
 * Declared as const so that the type of the `tab` state can be derived from these values.
 */
const TABS = [
  { value: 'details', label: 'Details' },
  { value: 'media', label: 'Media & Assets' },
] as const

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
  // Holds only the sections that were toggled. One without an entry is open, so an empty object
  // opens them all.
  const [collapsed, setCollapsed] = useState<Record<string, boolean>>({})
  // Shared by the dialog and, through the context, the stock fields. As a ref, it can change hands
  // without rendering the editor.
  const codeTaker = useRef<TakeCode>(null)
  // Null unless the custom fields are rendered, which needs `customFieldProps`.
  const ownFields = useRef<CustomFieldsPanelHandle>(null)
  const description = useDescription(product?.product_id)
  // `closing` goes to the dialog and its signal to the image uploads, which ties them to the same
  // editor session.
  const { pendingWork, closing, settle } = usePendingWork()
  // Loaded once, on the first render. A product row that is refreshed while the editor is open
  // therefore doesn't overwrite the user's input.
  const [openedForm] = useState(() => loadProductForm(product))
  // A ref, because callbacks created in an earlier render must see an image that was stored since
  // then.
  const storedForm = useRef(openedForm)

  // Otherwise, the units would be forgotten while their section is closed, and the product's older count be taken.
  useKnownUnitCount(storeId, product?.variant_id)
  // Reads the known count at the moment of the call, not from a render. Validation and submission
  // both use it, so they judge the same number of units. A new product has no stored units, hence
  // null.
  const unitsOf = (scannedCodes: readonly string[]) =>
    countUnits(
      product,
      scannedCodes,
      product ? knownUnitCount(queryClient, storeId, product.variant_id) : null,
    )

  // `stored` is passed as a function so that validation sees the current `storedForm`, not the one
  // from when the schema was made.
  const form = useZodForm({
    schema: productSchema({ stored: () => storedForm.current, countUnits: unitsOf }),
    defaultValues: openedForm,
    beforeSubmit: settle,
    // Calls `images`, which is declared further down. That works because a submit can only happen
    // after the render has finished.
    onSubmit: async function submitProductForm(input) {
      // They have their own button, but saving the product saves them too.
      if (ownFields.current && !(await ownFields.current.save())) return flushSync(showAllFields)
      // Built from both the input and the stored values. `storedForm` is read here, after the wait
      // above, so that an image stored in the meantime counts.
      const submission = productSubmission({
        input,
        stored: storedForm.current,
        product,
        unitCount: unitsOf(input.scannedBarcodes),
        formatPrice,
      })
      // A taken SKU is also shown at its own field. Every error is thrown again, as otherwise the
      // code below would treat the product as saved and close the editor.
      await onSubmit(submission).catch((error: unknown) => {
        if (error instanceof DuplicateSkuError) form.setError('sku', { message: error.message })
        throw error
      })
      // Must come before closing, because the unmount deletes each uploaded image that hasn't been
      // released.
      images.keep([submission])
      onClose()
    },
  })

  /** For an image that the product already has, so that a save doesn't write it again. */
  const takeStoredImage = (url: string) => {
    // An empty URL arrives when the gallery has lost its last image, and then nothing counts as
    // uploaded.
    const image = { url, isUploaded: url !== '' }
    storedForm.current = { ...storedForm.current, image }
    // Sets the default along with the value, so the image isn't seen as an unsaved edit. The other
    // fields keep what was typed.
    form.resetField('image', { defaultValue: image })
  }
  // With a product, an image is attached at once and reported to `takeStoredImage`; without one,
  // it waits for `keep`.
  const images = useImageUploads(storeId, product?.product_id, takeStoredImage, closing.signal)

  // Needed wherever an error may sit in a closed section or behind the media tab. The dialog calls
  // it too when it has errors to show.
  function showAllFields() {
    setTab('details')
    setCollapsed({})
  }

  // Gives each section its key and the shared state. The keys must differ, or two sections would
  // open and close together.
  const section = (sectionKey: string) => ({
    sectionKey,
    collapsed,
    // A section without an entry becomes true on the first toggle, which collapses it; the next
    // toggle opens it again.
    onToggle: (key: string) => setCollapsed((now) => ({ ...now, [key]: !now[key] })),
  })

  // The presence of `product` decides the wording and whether a rejection notice can appear. The
  // media tab takes its starting image from `storedForm`, not from the form's input, so a picture
  // that is only chosen isn't treated as stored. Its category name is looked up from the id now in
  // the form, and is undefined if none matches.
  return (
    <EditorDialog
      {...{ form, pendingWork, closing, submitting, codeTaker, onClose }}
      size="lg"
      title={product ? 'Edit Product' : 'Add New Product'}
      submitLabel={product ? 'Update Product' : 'Add Product'}
      pendingLabel={product ? 'Updating…' : 'Adding…'}
      onShowErrors={showAllFields}
      extraButton={
        <Button
          className="max-sm:hidden"
          disabled={form.isSubmitting}
          onClick={() => setTab(tab === 'details' ? 'media' : 'details')}
        >
          {tab === 'details' ? 'Continue to media →' : '← Back to details'}
        </Button>
      }
    >
      {product && <RejectedProductNotice productId={product.product_id} />}
      <Tabs
        label="Parts of the product"
        items={TABS}
        value={tab}
        onValueChange={setTab}
        className="[&>[role=tablist]]:sticky [&>[role=tablist]]:-top-0.5 [&>[role=tablist]]:z-10 [&>[role=tablist]]:bg-surface"
      >
        <TabPanel value="details" keepsContents>
          <div className="flex flex-col gap-4">
            <CollapsibleFormSection {...section('basic')} title="Basic information" icon={<Package />}>
              <ProductBasics form={form} storeId={storeId} categories={categories} />
            </CollapsibleFormSection>
            <CollapsibleFormSection {...section('pricing')} title="Pricing & margins" icon={<Tag />}>
              <ProductPricing form={form} isNew={!product} />
            </CollapsibleFormSection>
            <CollapsibleFormSection {...section('online')} title="Online & storefront" icon={<Globe />}>
              <ProductOnlineFields form={form} />
            </CollapsibleFormSection>
            <CollapsibleFormSection {...section('inventory')} title="Inventory tracking" icon={<Boxes />}>
              <CodeTakerContext value={codeTaker}>
                <ProductStockFields form={form} storeId={storeId} product={product} />
              </CodeTakerContext>
            </CollapsibleFormSection>
            <CollapsibleFormSection {...section('media')} title="Media" icon={<ImageIcon />}>
              <ProductImageField form={formPart(form)} upload={images.uploadPrimaryImage} />
            </CollapsibleFormSection>
            <CollapsibleFormSection {...section('additional')} title="Additional info" icon={<Info />}>
              <div className="flex flex-col gap-4">
                <DescriptionField form={formPart(form)} description={description} />
                <TextField
                  form={form}
                  name="brand"
                  label="Brand"
                  hint="Brand name for product feeds (Google Shopping, Meta)"
                  placeholder="e.g., Apple, Samsung, Nike"
                />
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
            initialPrimaryUrl={storedForm.current.image.url}
            categoryName={categories.find(({ id }) => id === form.getValues('category'))?.name}
            onPrimaryChange={takeStoredImage}
          />
        </TabPanel>
      </Tabs>
    </EditorDialog>
  )
}
