/*
 * Lets staff set how product links are built for the store and shows the resulting address while
 * they type. The panel loads the store's settings and hands them to the form once they have
 * arrived. The form keeps its own unsaved copy, from which the preview, the domain hint and the
 * warning are worked out. Saving goes through a mutation that also invalidates the cms queries, so
 * figures and settings read under that key are refreshed.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { cmsSettingsQuery, saveCmsSettings } from './content-service'
import { type CmsSettings, previewProductUrl } from './product-links'

const DEFAULT_PATTERN = '/products/{slug}'

/**
 * The text field works with a string, while a missing domain is stored as null, so the transform
 * turns an empty entry into null on submit. Clearing the field therefore removes a saved domain.
 */
const schema = z.object({
  use_product_slugs: z.boolean(),
  product_url_pattern: z.string(),
  storefront_domain: z.string().transform((typed) => typed || null),
})

/**
 * Null settings mean the store has no settings row yet, and the form then starts from defaults:
 * slugs on, the default pattern and no domain.
 */
function SettingsForm({ settings }: { settings: CmsSettings | null }) {
  const { mutateAsync } = useStoreMutation({
    mutationFn: saveCmsSettings,
    invalidates: [['cms']],
    successToast: 'Settings saved',
    errorToast: 'Failed to save settings',
  })
  const form = useZodForm({
    schema,
    values: {
      use_product_slugs: settings?.use_product_slugs ?? true,
      product_url_pattern: settings?.product_url_pattern ?? DEFAULT_PATTERN,
      storefront_domain: settings?.storefront_domain ?? '',
    },
    // With an existing row, the loaded settings are the baseline for working out what was edited.
    // Without one there is nothing to compare with, so the full set of values is sent and the
    // first row is complete.
    onSubmit: (values) => mutateAsync(settings ? editedFields(values, settings) : values),
  })
  // These are the unsaved values, so the preview changes before anything is stored.
  const typedSettings = form.watch()
  // An entry of nothing but spaces counts as no domain here, which keeps the warning on screen.
  const hasDomain = typedSettings.storefront_domain.trim() !== ''

  return (
    <Form form={form}>
      <CheckboxField
        form={form}
        name="use_product_slugs"
        label="Use product slugs for URLs"
        hint="When enabled, products will use SEO-friendly slugs instead of IDs"
      />
      <TextField
        form={form}
        name="product_url_pattern"
        label="URL Pattern"
        placeholder={DEFAULT_PATTERN}
        disabled={!typedSettings.use_product_slugs}
        hint="Use {slug} as placeholder. Examples: /products/{slug}, /shop/{slug}, /{slug}"
      />
      <TextField
        form={form}
        name="storefront_domain"
        label="Storefront URL"
        placeholder="https://shop.example.com"
        hint={
          hasDomain ? 'Product links in your posts, lookbooks and shoppable content point here.' : undefined
        }
      />
      {!hasDomain && (
        <Notice tone="warning">
          Set this before you publish shoppable content. Without it, product links in your posts and lookbooks
          are relative paths that only work on your own site — they break anywhere else they are shared.
        </Notice>
      )}
      <div className="rounded-lg bg-canvas p-3 text-sm">
        <p className="text-ink-soft text-xs">Preview</p>
        <p className="break-all font-mono">{previewProductUrl(typedSettings)}</p>
      </div>
      <SaveBar form={form} label="Save Settings" />
    </Form>
  )
}

export function CmsSettingsPanel() {
  const query = useQuery(cmsSettingsQuery(useStoreId()))
  return (
    <Card
      title="Product URL Configuration"
      description="Configure how product URLs are generated for your storefront"
      className="max-w-2xl"
    >
      <QueryState query={query} loading={<FormSkeleton />} errorTitle="Failed to load settings">
        {(settings) => <SettingsForm settings={settings} />}
      </QueryState>
    </Card>
  )
}
