/*
 * Edits the online details of one product in a tabbed dialog, starting from a row of the list. On
 * submit, the checked values are reduced to those that differ from what the row showed, a new
 * price may need the user's consent, and the rest is saved in one write. The saved product goes to
 * `onSave`, and the dialog closes after that. Reviews have a tab here too, but aren't part of the
 * form's values.
 */
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { Product } from '@/services/products/product-records'
import { MoneyField, SwitchField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { ProductReviewsPanel } from '@/shared/reviews/product-reviews-panel'
import { Card } from '@/ui/card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useWhileShown } from '@/ui/use-while-shown'
import { changedDetails, toDetailsFormValues, websiteDetailsSchema } from './website-details'
import type { WebsiteProductRow } from './website-product-rows'
import { getDifferentPrices, updateWebsiteProduct, WEBSITE_PRODUCT_KEYS } from './website-products-service'

const TABS = [
  { value: 'basic', label: 'Basic Info' },
  { value: 'content', label: 'Website Content' },
  { value: 'seo', label: 'SEO' },
  { value: 'reviews', label: 'Reviews' },
]

const PANEL = 'flex flex-col gap-4'

interface WebsiteDetailsEditorProps {
  product: WebsiteProductRow
  onSave: (saved: Product) => void
  onClose: () => void
}

export function WebsiteDetailsEditor({ product, onSave, onClose }: WebsiteDetailsEditorProps) {
  const closeAfterwards = useWhileShown(onClose)
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  // The tab last chosen, which isn't shown while the price has an error. Typing a price sets it to
  // `basic`, because otherwise the form would jump back to the earlier tab, in the middle of
  // typing, as soon as the price became valid.
  const [tab, setTab] = useState('basic')
  const save = useStoreMutation({
    mutationFn: updateWebsiteProduct,
    invalidates: WEBSITE_PRODUCT_KEYS,
    onSuccess: onSave,
    successToast: { title: 'Success', description: 'Product updated successfully', variant: 'success' },
    errorToast: 'Failed to update product',
  })
  const { confirm, dialog } = useConfirmDialog()

  /** One price holds for all sizes, which may cost different amounts. */
  async function isMeantForAll(price: number): Promise<boolean> {
    // An empty list means that no size would change its price, so there is nothing to ask.
    // Otherwise the user sees each differing size with its new and its present price, and the
    // answer is returned.
    const sizes = await getDifferentPrices(storeId, product.productId)
    if (sizes.length === 0) return true
    return confirm({
      title: `Sell all sizes online at ${formatPrice(price)}?`,
      message: (
        <>
          An online price is for all variants of a product:
          <ul className="mt-2 max-h-60 overflow-y-auto tabular-nums">
            {sizes.map((size) => (
              <li key={size.variant_id}>
                {`${size.variant_name || size.sku}: ${formatPrice(price)} instead of ${formatPrice(size.price)}`}
              </li>
            ))}
          </ul>
        </>
      ),
      confirmLabel: 'Use one price',
      cancelLabel: 'Back',
    })
  }

  const form = useZodForm({
    schema: websiteDetailsSchema,
    defaultValues: toDetailsFormValues(product),
    // The order matters: consent comes before the write, and closing comes last. If the save
    // fails, `mutateAsync` throws and the closing line isn't reached, so the input stays on
    // screen.
    onSubmit: async (details) => {
      // An emptied name is left out of the write, so it doesn't overwrite the stored one, while
      // the other changes are still saved.
      const { online_name, ...changes } = changedDetails(product, details)
      const fields = online_name ? { online_name, ...changes } : changes
      // Skipped when the price is unchanged or 0. Zero means no online price, in which case each
      // variant sells at its own. Typing the base price also gives 0 here: with a base of 650,
      // entering 650 asks nothing, but entering 550 may. Choosing "Back" returns without saving or
      // closing.
      if (changes.online_price && !(await isMeantForAll(changes.online_price))) return
      // With no changes there is no write and no toast, and the dialog just closes.
      if (Object.keys(fields).length > 0)
        await save.mutateAsync({ productId: product.productId, fields, seen: product })
      closeAfterwards()
    },
  })
  // The price of the variant whose row was opened, not one that holds for the whole product. It
  // also serves as the placeholder, unless it is 0 or less.
  const basePrice = product.variantPrice
  const priceHint =
    basePrice > 0
      ? `The price shoppers see on your online store. Leave it at ${formatPrice(basePrice)} to keep it the same as your base price — it isn't ${formatPrice(0)} when blank.`
      : "The price shoppers see on your online store. Defaults to your product's base price."
  // Shown only when the sale price is the lower one, such as 500 against a list price of 650. A
  // sale price of 700 gives no hint, though `changedDetails` still clears it when another price is
  // entered.
  const saleHint =
    product.price < product.listPrice
      ? ` It is on sale now, for ${formatPrice(product.price)} instead of ${formatPrice(product.listPrice)}. Another price ends the sale.`
      : ''
  // The row adds the variant's name to `displayName` only if it is a real one, so a difference
  // from the product's name shows that the price hint must mention variants.
  const hasVariants = product.displayName !== product.name
  // The price is the only field that can be invalid, and its message must not hide behind another tab.
  const openTab = form.formState.errors.online_price ? 'basic' : tab

  return (
    <FormDialog
      form={form}
      size="lg"
      title="Edit Website Details"
      submitLabel="Save Changes"
      pendingLabel="Saving..."
      onClose={onClose}
    >
      <Tabs label="Website details" items={TABS} value={openTab} onValueChange={setTab}>
        <TabPanel value="basic" className={PANEL}>
          <TextField
            form={form}
            name="online_name"
            label="Display Name"
            placeholder="Name shown on website"
          />
          <MoneyField
            form={form}
            name="online_price"
            label="Online Price"
            placeholder={basePrice > 0 ? String(basePrice) : ''}
            onValueChange={() => setTab('basic')}
            hint={`${priceHint}${saleHint}${hasVariants ? ' A new price is for all variants of this product.' : ''}`}
          />
          <Card title="Visibility Settings">
            <div className={PANEL}>
              <SwitchField form={form} name="is_online_enabled" label="Show on Website" />
              <SwitchField
                form={form}
                name="featured"
                label="Featured Product"
                disabled={!form.watch('is_online_enabled')}
              />
            </div>
          </Card>
        </TabPanel>
        <TabPanel value="content" className={PANEL}>
          <TextareaField
            form={form}
            name="online_description"
            label="Website Description"
            rows={6}
            placeholder="Detailed description for website visitors"
          />
          <TextField
            form={form}
            name="tags"
            label="Tags"
            placeholder="Comma separated tags (e.g. summer, sale, new)"
          />
        </TabPanel>
        <TabPanel value="seo" className={PANEL}>
          <TextField
            form={form}
            name="seo_title"
            label="SEO Title"
            placeholder="Page title for search engines"
          />
          <TextareaField
            form={form}
            name="seo_description"
            label="SEO Description"
            rows={4}
            placeholder="Meta description for search engines (max 160 chars)"
          />
        </TabPanel>
        <TabPanel value="reviews">
          <ProductReviewsPanel storeId={storeId} productId={product.productId} />
        </TabPanel>
      </Tabs>
      {dialog}
    </FormDialog>
  )
}
