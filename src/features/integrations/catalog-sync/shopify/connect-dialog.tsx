/*
 * Asks for the shop domain, home category and sync cadence needed to import from Shopify. A valid
 * form goes to connect, which leaves this page for Shopify's consent page. The connection is
 * therefore not finished here: category and cadence wait in session storage until Shopify sends
 * the browser back.
 */
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { cadence, DEFAULT_CATEGORY, SYNC_CADENCES } from '../source-options'
import { useCategoryOptions } from '../use-category-options'
import { useShopifyConnect } from './use-shopify-connect'

/**
 * The shop is trimmed before the length check, so blanks alone are refused. Its form as a domain
 * isn't checked here. The cadence is a string in the form and a number in the result.
 */
const schema = z.object({
  shop: z.string().trim().min(1, 'Enter your-store.myshopify.com.'),
  default_category: z.string(),
  sync_frequency_hours: cadence,
})

export function ConnectDialog({ storeId, onClose }: { storeId: string; onClose: () => void }) {
  const platform = usePlatformDisplayName()
  const categories = useCategoryOptions(storeId)
  const { connect } = useShopifyConnect()
  // The cadence default is the string '24' because it has to match an option value in
  // SYNC_CADENCES; the schema turns it into 24 before connect receives it.
  const form = useZodForm({
    schema,
    defaultValues: { shop: '', default_category: DEFAULT_CATEGORY, sync_frequency_hours: '24' },
    onSubmit: connect,
  })
  return (
    <FormDialog
      form={form}
      title="Import from Shopify"
      description={`Connect your Shopify store and ${platform} will import its products, variants, images and inventory — then keep them in sync on a schedule. Products are matched by SKU (no duplicates on re-sync). Images are shown from there: before you close that store, upload them here.`}
      submitLabel="Connect Shopify"
      onClose={onClose}
    >
      <TextField
        form={form}
        name="shop"
        label="Shopify store domain"
        placeholder="your-store.myshopify.com"
      />
      <SelectField
        form={form}
        name="default_category"
        label="Import into category"
        options={categories}
        hint="Your categories are a fixed set and Shopify's are not, so every imported product needs a home category. Each product's Shopify product type becomes a subcategory under it. General is the catch-all."
      />
      <SelectField form={form} name="sync_frequency_hours" label="Keep in sync" options={SYNC_CADENCES} />
    </FormDialog>
  )
}
