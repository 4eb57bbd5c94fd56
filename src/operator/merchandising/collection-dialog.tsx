/*
 * Creates or edits one merchandising collection in a dialog. Whether a collection was passed in
 * decides the title, the starting values, the toast and the request sent. Submitted values are
 * parsed by the schema and handed straight to the save mutation, which names the collection
 * queries for invalidation and receives onClose.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { editedFields } from '@/shared/forms/edited-fields'
import { NumberField, SelectField, SwitchField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { choicesOf } from '@/shared/placements/choices'
import {
  COLLECTION_KEYS,
  type CollectionBody,
  createMerchandisingCollection,
  type MerchandisingCollection,
  updateMerchandisingCollection,
} from './merchandising-service'
import {
  COLLECTION_AUTO_KINDS,
  COLLECTION_PLACEMENT_KINDS,
  COLLECTION_PLACEMENT_LABELS,
  COLLECTION_TYPES,
} from './merchandising-vocabulary'

/**
 * Turns the null of an empty number field into undefined. Because ?? replaces nothing else, 24
 * stays 24 and a 0 would stay 0.
 */
const optionalNumber = z
  .number()
  .nullable()
  .transform((value) => value ?? undefined)

/**
 * An empty slug or name passes this schema; the dialog's disabled submit button is what holds them
 * back. The rules are parsed for manual collections too, although their fields are hidden then, so
 * the defaults must supply a valid auto_kind. A null display_priority becomes 0 through Number.
 */
const schema = z.object({
  slug: z.string().trim(),
  name: z.string().trim(),
  description: optionalText(),
  placement_kind: z.enum(COLLECTION_PLACEMENT_KINDS),
  collection_type: z.enum(COLLECTION_TYPES),
  rules: z.object({
    auto_kind: z.enum(COLLECTION_AUTO_KINDS),
    limit: optionalNumber,
    lookback_days: optionalNumber,
  }),
  is_active: z.boolean(),
  show_on_homepage: z.boolean(),
  display_priority: z.number().nullable().transform(Number),
})

export function CollectionDialog({
  collection,
  onClose,
}: {
  collection?: MerchandisingCollection
  onClose: () => void
}) {
  // Passing newId itself lets React call it once, on mount. A second submit after a failed create
  // therefore sends the same id again.
  const [id] = useState(newId)
  const save = useAppMutation({
    mutationFn: (body: CollectionBody) =>
      collection
        ? updateMerchandisingCollection(collection.id, editedFields(body, collection))
        : createMerchandisingCollection(id, body),
    invalidates: COLLECTION_KEYS,
    successToast: collection ? 'Collection updated' : 'Collection created',
    errorToast: 'Save failed',
    onClose,
  })
  // The order of the spreads matters. A saved collection overrides the plain defaults, then
  // description and rules are rebuilt so that a missing description becomes '' and partial rules
  // keep the other defaults: saved rules of { limit: 10 } give newest, 10 and 30.
  const form = useZodForm({
    schema,
    defaultValues: {
      slug: '',
      name: '',
      placement_kind: 'product',
      collection_type: 'manual',
      is_active: true,
      show_on_homepage: false,
      display_priority: 0,
      ...collection,
      description: collection?.description ?? '',
      rules: { auto_kind: 'newest', limit: 24, lookback_days: 30, ...collection?.rules },
    },
    onSubmit: save.mutateAsync,
  })
  // Watching these three re-renders the dialog as they change. A slug of blanks trims to '' and
  // keeps submit disabled, and switching the type to auto reveals the rule fields.
  const [slug, name, type] = form.watch(['slug', 'name', 'collection_type'])
  return (
    <FormDialog
      form={form}
      size="lg"
      title={collection ? 'Edit collection' : 'New collection'}
      submitLabel="Save collection"
      pendingLabel="Saving…"
      submitDisabled={!slug.trim() || !name.trim()}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          form={form}
          name="slug"
          label="Slug"
          required
          inputClassName="font-mono"
          placeholder="editors-picks"
          hint="Stable identifier used by the storefront."
        />
        <TextField form={form} name="name" label="Name" required placeholder="Editor's Picks" />
        <TextareaField
          form={form}
          name="description"
          label="Description"
          rows={2}
          className="sm:col-span-2"
        />
        <SelectField
          form={form}
          name="placement_kind"
          label="Placement kind"
          options={choicesOf(COLLECTION_PLACEMENT_KINDS, (kind) => COLLECTION_PLACEMENT_LABELS[kind])}
        />
        <SelectField
          form={form}
          name="collection_type"
          label="Type"
          options={choicesOf(COLLECTION_TYPES)}
          hint="Manual: hand-pick items. Auto: rule-driven (newest / best-selling)."
        />
      </div>
      {type === 'auto' && (
        <div className="grid gap-4 sm:grid-cols-3">
          <SelectField
            form={form}
            name="rules.auto_kind"
            label="Auto rule"
            options={choicesOf(COLLECTION_AUTO_KINDS)}
          />
          <NumberField form={form} name="rules.limit" label="Limit" min={1} digits={0} />
          <NumberField form={form} name="rules.lookback_days" label="Lookback (days)" min={1} digits={0} />
        </div>
      )}
      <NumberField
        form={form}
        name="display_priority"
        label="Display priority"
        digits={0}
        hint="Lower numbers show first."
      />
      <SwitchField form={form} name="show_on_homepage" label="Show on homepage" />
      <SwitchField form={form} name="is_active" label="Active" />
    </FormDialog>
  )
}
