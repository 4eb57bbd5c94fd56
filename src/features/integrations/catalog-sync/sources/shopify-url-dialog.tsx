/*
 * Imports the catalog behind a public Shopify products.json address in two steps. Submitting the
 * form only reads a preview; the import button appears once a preview for the address in the field
 * has arrived. That button creates a stored source and syncs it straight away, so that later syncs
 * can follow the chosen cadence. Both steps take their values from the same form and schema, and
 * while either runs the dialog is guarded.
 */
import { useState } from 'react'
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { SelectField, TextField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Dialog } from '@/ui/dialog'
import { createSource, IMPORT_KEYS, previewImport, syncNow } from '../catalog-sync-service'
import { cadence, DEFAULT_CATEGORY, feedAddress, SYNC_CADENCES } from '../source-options'
import { useCategoryOptions } from '../use-category-options'
import { counted, PreviewList } from './preview-list'
import { syncToast } from './sync-toast'

/**
 * The mutations receive what this schema puts out, hence z.output for their type and not the raw
 * text of the fields.
 */
const schema = z.object({
  url: feedAddress('Enter a valid http(s) products.json URL.'),
  default_category: z.string(),
  sync_frequency_hours: cadence,
})
type Values = z.output<typeof schema>

export function ShopifyUrlDialog({ storeId, onClose }: { storeId: string; onClose: () => void }) {
  const categories = useCategoryOptions(storeId)
  // An address that answers but lists no products is a success for the mutation, so the toast has
  // to say that nothing was found. With products the expression is false, and the list on screen
  // is the answer.
  const reading = useStoreMutation({
    mutationFn: (id, { url, default_category }: Values) =>
      previewImport(id, { feed_url: url, format: 'shopify_json', default_category }),
    successToast: ({ products }) =>
      !products.length && {
        variant: 'destructive',
        title: 'Nothing to import',
        description: 'No products were found at that URL.',
      },
    errorToast: 'Preview failed',
  })
  // A second try after a failed call runs the source that the first one made.
  const [id] = useState(newId)
  // The source has to exist before it can be synced, since the sync is given nothing but its id. A
  // throw from either call ends in the error toast.
  const importing = useStoreMutation({
    async mutationFn(store, { url, default_category, sync_frequency_hours }: Values) {
      await createSource(store, {
        id,
        name: `Shopify URL — ${new URL(url).hostname}`,
        feed_url: url,
        field_mapping: { default_category },
        sync_frequency_hours,
        format: 'shopify_json',
        update_strategy: 'upsert_by_sku',
        is_enabled: true,
      })
      return syncNow(store, id)
    },
    invalidates: IMPORT_KEYS,
    // A sync that failed can still resolve, with the failure in its first result. Without this
    // check a failed import would be announced as started.
    successToast: (answer) =>
      answer.results?.[0]?.status === 'failed'
        ? syncToast(answer)
        : {
            title: 'Import started',
            description: 'Products are importing and will keep in sync on schedule.',
          },
    errorToast: (error) => ({
      title: 'Import failed',
      description: getErrorMessage(error, 'Could not start the import.'),
    }),
    onClose,
  })
  // Submitting means previewing. The import button goes through handleSubmit instead, so its
  // values are validated again before anything is created.
  const form = useZodForm({
    schema,
    defaultValues: { url: '', default_category: DEFAULT_CATEGORY, sync_frequency_hours: '24' },
    onSubmit: reading.mutateAsync,
  })
  const url = form.watch('url').trim()
  // A preview counts only for the address it was read from. Editing the field hides the list and
  // the import button, and typing the old address back shows them again. The match needs the
  // parsed address to equal the trimmed text.
  const preview = reading.variables?.url === url ? reading.data : undefined
  // Either call locks Cancel and guards the dialog, so that it is not closed halfway through.
  const isBusy = reading.isPending || importing.isPending

  return (
    <Dialog
      title="Import from a Shopify URL"
      description="Every Shopify store has a public /products.json. Paste its address and its products and variants are imported, with no login. Preview first: nothing is imported until you confirm. Images are shown from there: before you close that store, upload them here."
      guarded={isBusy}
      onClose={onClose}
      onSubmit={form.submit}
      bodyClassName="flex flex-col gap-4"
      footer={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant={preview ? 'secondary' : 'primary'}
            busy={reading.isPending}
            disabled={!url || importing.isPending}
          >
            {preview ? 'Re-preview' : 'Preview'}
          </Button>
          {preview && (
            <Button
              data-deliberate
              variant="primary"
              busy={importing.isPending}
              disabled={!preview.products.length}
              onClick={form.handleSubmit((values) => importing.mutate(values))}
            >
              Import {counted(preview.summary.products, 'product')}
            </Button>
          )}
        </>
      }
    >
      <TextField
        form={form}
        name="url"
        label="Products URL"
        inputMode="url"
        placeholder="https://your-store.com/products.json"
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField form={form} name="default_category" label="Import into category" options={categories} />
        <SelectField form={form} name="sync_frequency_hours" label="Keep in sync" options={SYNC_CADENCES} />
      </div>
      <p className="text-ink-soft text-xs">
        Each product's Shopify product type becomes a subcategory under the category above. A public feed
        shows in/out-of-stock only (not exact counts). Imported products are matched by SKU, so re-syncing
        updates rather than duplicates.
      </p>
      {preview && (
        <Card
          className="shrink-0"
          title={`Preview — ${counted(preview.summary.products, 'product')} · ${counted(preview.summary.variants, 'variant')}`}
          description="nothing imported yet"
        >
          <PreviewList preview={preview} showsBrand />
        </Card>
      )}
    </Dialog>
  )
}
