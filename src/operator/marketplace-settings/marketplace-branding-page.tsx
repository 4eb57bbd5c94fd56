/*
 * Edits the marketplace's branding: names, currency, colour, logo, storefront builder and business
 * details. The page loads the stored branding and hands it to the form, which turns it into text
 * fields, checks them against the schema and saves what `editedFields` makes of the result. The
 * text being typed also feeds the builder preview and the assistant hint before anything is saved.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { STOREFRONT_BUILDER_DEFAULT } from '@/foundation/deployment/default-storefront-builder'
import type { DeploymentBranding } from '@/foundation/deployment/use-deployment-config'
import { CURRENCIES, getCurrencySymbol } from '@/foundation/money/currencies'
import { DEFAULT_ASSISTANT_NAME } from '@/services/assistant/assistant-panel'
import { editedFields } from '@/shared/forms/edited-fields'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { PageHeader } from '@/ui/page-header'
import { brandingQuery } from './branding-service'
import { BuilderPreview } from './builder-preview'
import { useSaveBranding } from './use-save-branding'

/**
 * An emptied field becomes null, which is how `updateBranding` is told to remove a key. Only the
 * exact empty string counts: a single space is kept as it was typed.
 */
const asTyped = z.string().transform((text) => text || null)

/**
 * The field names match the keys of the stored branding, so the parsed values can be set against
 * it directly. Currency and colour stay plain strings because `valuesOf` gives them a value from
 * the start.
 */
const schema = z.object({
  name: asTyped,
  marketplace_name: asTyped,
  currency: z.string(),
  primary_color: z.string(),
  logo_url: asTyped,
  assistant_name: optionalText(),
  storefront_builder_url: optionalText(),
  storefront_builder_label: optionalText(),
  storefront_builder_logo_url: optionalText(),
  description: asTyped,
  website: asTyped,
  phone: asTyped,
  address: asTyped,
})

/**
 * Inputs need strings, so missing values become empty ones; `z.input` is the type before the
 * schema turns those into null. Currency and colour use `||` so that a stored empty string gets
 * the default too. A deployment with no currency stored therefore opens with 'KES' selected, and
 * one with no website opens with an empty field.
 */
const valuesOf = (stored: DeploymentBranding): z.input<typeof schema> => ({
  name: stored.name ?? '',
  marketplace_name: stored.marketplace_name ?? '',
  currency: stored.currency || 'KES',
  primary_color: stored.primary_color || '#3B82F6',
  logo_url: stored.logo_url ?? '',
  assistant_name: stored.assistant_name ?? '',
  storefront_builder_url: stored.storefront_builder_url ?? '',
  storefront_builder_label: stored.storefront_builder_label ?? '',
  storefront_builder_logo_url: stored.storefront_builder_logo_url ?? '',
  description: stored.description ?? '',
  website: stored.website ?? '',
  phone: stored.phone ?? '',
  address: stored.address ?? '',
})

/**
 * Sorted by code, since the order of an object's keys follows its definition.
 */
const CURRENCY_OPTIONS = Object.keys(CURRENCIES)
  .sort()
  .map((code) => ({ value: code, label: `${code} — ${getCurrencySymbol(code)}` }))

/**
 * Spread into the fields that take a web address. The builder's own address field sets its type
 * and placeholder itself, because it shows the default address there.
 */
const ADDRESS = { type: 'url', placeholder: 'https://…' }
const GRID = 'grid gap-4 sm:grid-cols-2'
/**
 * Works only inside `GRID`: it takes up both columns from the `sm` width upwards, where the second
 * column appears.
 */
const WIDE = 'sm:col-span-2'

/**
 * Rendered only once the branding has loaded, so the form never starts from blanks that could be
 * mistaken for removed values.
 */
function BrandingForm({ branding }: { branding: DeploymentBranding }) {
  const save = useSaveBranding('Branding saved')
  const form = useZodForm({
    schema,
    values: valuesOf(branding),
    // `editedFields` gets the parsed values, where a cleared field is already null, along with the
    // branding they started from. Keys missing from the update keep their stored value, so leaving
    // a field out isn't the same as sending null.
    onSubmit: (values) => save.mutateAsync(editedFields(values, branding)),
  })
  // Watches the whole form, so each keystroke renders it again and keeps the hint and preview
  // current. These are the raw texts, not the parsed ones, which is why the hint trims the
  // assistant's name: two spaces still show the default name.
  const typedBranding = form.watch()
  return (
    <Form form={form} className="flex flex-col gap-4">
      <Card>
        <div className={GRID}>
          <TextField form={form} name="name" label="Operator name" />
          <TextField
            form={form}
            name="marketplace_name"
            label="Marketplace name"
            placeholder="Shown on the storefront and emails"
          />
          <SelectField
            form={form}
            name="currency"
            label="Marketplace currency"
            className={WIDE}
            options={CURRENCY_OPTIONS}
            hint="The built-in storefront sells in KES only, and pays sellers in it, whatever is chosen here."
          />
          <TextField form={form} name="primary_color" label="Primary color" type="color" />
          <TextField form={form} name="logo_url" label="Logo URL" {...ADDRESS} />
          <TextField
            form={form}
            name="assistant_name"
            label="Assistant name"
            className={WIDE}
            maxLength={24}
            placeholder={DEFAULT_ASSISTANT_NAME}
            hint={`The name of the in-app merchant assistant ("Ask ${typedBranding.assistant_name.trim() || DEFAULT_ASSISTANT_NAME}"). Defaults to ${DEFAULT_ASSISTANT_NAME}.`}
          />
        </div>
      </Card>
      <Card
        title="Storefront builder"
        description={`Where the "Build Storefront" control in every merchant's top bar sends them. Leave these empty to use Quarro. An agency that has set its own builder overrides what you put here, so its merchants stay inside that agency's product.`}
      >
        <div className={`${GRID} mb-4`}>
          <TextField
            form={form}
            name="storefront_builder_url"
            label="Builder URL"
            className={WIDE}
            type="url"
            placeholder={STOREFRONT_BUILDER_DEFAULT.url}
            hint="Must start with https. Anything else is ignored and merchants keep the default."
          />
          <TextField
            form={form}
            name="storefront_builder_label"
            label="Button label"
            maxLength={32}
            placeholder={STOREFRONT_BUILDER_DEFAULT.label}
          />
          <TextField
            form={form}
            name="storefront_builder_logo_url"
            label="Button logo URL (optional)"
            {...ADDRESS}
          />
        </div>
        <BuilderPreview
          url={typedBranding.storefront_builder_url}
          label={typedBranding.storefront_builder_label}
          logo={typedBranding.storefront_builder_logo_url}
        />
      </Card>
      <Card
        title="Marketplace business details"
        description="Kept with the marketplace's settings. Nothing shows them to shoppers or merchants yet."
      >
        <div className={GRID}>
          <TextareaField
            form={form}
            name="description"
            label="Description"
            className={WIDE}
            rows={2}
            placeholder="What this marketplace sells / who it serves"
          />
          <TextField form={form} name="website" label="Website" {...ADDRESS} />
          <TextField form={form} name="phone" label="Phone" type="tel" />
          <TextField form={form} name="address" label="Address" className={WIDE} />
        </div>
      </Card>
      <SaveBar form={form} label="Save branding" />
    </Form>
  )
}

/**
 * The query is called inside the JSX but runs on every render, as a hook must. `QueryState` shows
 * the skeleton or the error title until there is branding to pass on.
 */
export default function MarketplaceBrandingPage() {
  return (
    <div className="flex max-w-3xl flex-col gap-4">
      <PageHeader title="Branding" description="Customize the marketplace look and feel" />
      <QueryState
        query={useQuery(brandingQuery)}
        loading={<FormSkeleton />}
        errorTitle="Failed to load branding"
      >
        {(branding) => <BrandingForm branding={branding} />}
      </QueryState>
    </div>
  )
}
