/*
 * Adds a feed source or edits an existing one, depending on whether a source is passed. The form
 * is filled from a snapshot of the source, checked by a schema that suits its type, and saved
 * through one mutation that creates or updates. A successful save reloads the sources and closes
 * the dialog.
 */
import { useState } from 'react'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { editedFields } from '@/shared/forms/edited-fields'
import { SelectField, SwitchField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { createSource, type IngestionSource, SOURCES_KEY, updateSource } from '../catalog-sync-service'
import { cadence, FEED_FORMATS, feedAddress, SYNC_CADENCES, UPDATE_STRATEGIES } from '../source-options'

/**
 * Format and strategy start as plain strings, as the selects deliver them, and are then narrowed
 * by the enum. The enum includes shopify_json, which an existing source can have though it isn't
 * offered for new ones.
 */
const feedSchema = z.object({
  name: z.string().trim().min(1, 'Give this source a name.'),
  feed_url: feedAddress('Enter a valid http(s) feed URL.'),
  format: z.string().pipe(z.enum(['json', 'xml', 'csv', 'google_xml', 'shopify_json'])),
  sync_frequency_hours: cadence,
  update_strategy: z.string().pipe(z.enum(['upsert_by_sku', 'create_only'])),
  is_enabled: z.boolean(),
})
/**
 * A push source has no URL field in the dialog. With the stricter rule an empty feed_url would
 * block saving with an error on a field the user can't see.
 */
const pushSchema = feedSchema.extend({ feed_url: z.string() })

export function FeedSourceDialog({
  source: listedSource,
  onClose,
}: {
  source?: IngestionSource
  onClose: () => void
}) {
  // As it was when the dialog opened: the list goes on loading.
  const [source] = useState(listedSource)
  // Made once per opened dialog and kept in state, so that a second attempt after a failed save
  // sends the same id instead of a new one.
  const [idOfNew] = useState(newId)
  const platform = usePlatformDisplayName()
  const { currencyCode } = useCurrency()
  const isPush = source?.source_type === 'push'
  const save = useStoreMutation({
    // For a push source only name, strategy and enabled are passed on, because its URL, format and
    // cadence aren't shown and hold mere defaults if the source lacks them. The id comes after the
    // spread so that it can't be overwritten.
    mutationFn: (storeId, values: z.output<typeof feedSchema>) => {
      if (!source) return createSource(storeId, { ...values, id: idOfNew })
      const { name, update_strategy, is_enabled } = values
      return updateSource(storeId, {
        ...editedFields(isPush ? { name, update_strategy, is_enabled } : values, source),
        id: source.id,
      })
    },
    invalidates: [SOURCES_KEY],
    successToast: source
      ? { title: 'Saved', description: 'Ingestion source updated.' }
      : { title: 'Source added', description: `${platform} will sync this feed on schedule.` },
    errorToast: { title: 'Error', description: 'Failed to save the source.' },
    onClose,
  })
  // The cadence becomes a string to match the select's options, so a source with 6 hours starts as
  // '6'. The schema turns it back into a number on submit.
  const form = useZodForm({
    schema: isPush ? pushSchema : feedSchema,
    defaultValues: {
      name: source?.name ?? '',
      feed_url: source?.feed_url ?? '',
      format: source?.format ?? 'json',
      sync_frequency_hours: String(source?.sync_frequency_hours ?? 24),
      update_strategy: source?.update_strategy ?? 'upsert_by_sku',
      is_enabled: source?.is_enabled ?? true,
    },
    onSubmit: save.mutateAsync,
  })
  // Adds the extra option only for a source that already has this format; without it the select
  // would have no entry for the current value.
  const formats =
    source?.format === 'shopify_json'
      ? [...FEED_FORMATS, { value: source.format, label: 'Shopify products.json' }]
      : FEED_FORMATS
  // Watched so that the hint below the select changes with the chosen strategy before anything is
  // saved.
  const strategy = form.watch('update_strategy')

  return (
    <FormDialog
      form={form}
      title={source ? 'Edit feed source' : 'Add feed source'}
      submitLabel={source ? 'Save changes' : 'Add source'}
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Name" placeholder="e.g. Warehouse PIM feed" />
      {!isPush && (
        <>
          <TextField
            form={form}
            name="feed_url"
            label="Feed URL"
            inputMode="url"
            placeholder="https://example.com/products.json"
            hint={`A public URL returning your product feed. Prices without a currency are taken as ${currencyCode}.`}
          />
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField form={form} name="format" label="Format" options={formats} />
            <SelectField form={form} name="sync_frequency_hours" label="Sync every" options={SYNC_CADENCES} />
          </div>
        </>
      )}
      <SelectField
        form={form}
        name="update_strategy"
        label="When a SKU already exists"
        options={UPDATE_STRATEGIES}
        hint={UPDATE_STRATEGIES.find(({ value }) => value === strategy)?.hint}
      />
      <SwitchField form={form} name="is_enabled" label="Enabled — sync on schedule" />
    </FormDialog>
  )
}
