/*
 * One form both creates and edits a tier, depending on whether `tier` is given. That choice sets
 * the starting values, the texts and which service call `save` makes. A new tier also gets an id,
 * the next place in the order and a suggested colour, all worked out here.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { editedFields } from '@/shared/forms/edited-fields'
import { ControlField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { CUSTOMER_TIER_COLORS } from './tier-defaults'
import { tierFeedback } from './tier-feedback'
import { type CustomerTier, createTiers, type TierFormValues, updateTier } from './tiers-service'

/**
 * A name of spaces alone is refused. The trim serves only the test, so the schema keeps the spaces
 * around a name.
 */
const schema = z.object({
  name: z.string().refine((name) => name.trim() !== '', 'Tier name is required'),
  description: z.string(),
  color: z.string(),
})

interface TierDialogProps {
  /** The tier to edit; without one the dialog adds to `tiers`. */
  tier?: CustomerTier
  tiers: CustomerTier[]
  onClose: () => void
}

export function TierDialog({ tier, tiers, onClose }: TierDialogProps) {
  // Made once per opening, so saving again after a failure upserts the same row. An edit doesn't
  // use it.
  const [id] = useState(newId)
  // A new tier goes last: orders 1, 2 and 5 give 6, and the 0 makes the first tier's order 1.
  // `invalidates` must follow the spread to replace the narrower list from `tierFeedback`.
  const save = useStoreMutation({
    mutationFn: (storeId, values: TierFormValues) =>
      tier
        ? updateTier(storeId, { ...editedFields(values, tier), id: tier.id })
        : createTiers(storeId, [
            { ...values, id, sort_order: Math.max(0, ...tiers.map((one) => one.sort_order)) + 1 },
          ]),
    ...tierFeedback(tier ? 'Tier updated' : 'Tier created', 'Failed to save tier'),
    // Its members and pricing rules follow a new name.
    invalidates: [['customers'], ['pricing', 'rules']],
    onClose,
  })
  // Walks through the palette and starts over: 5 tiers suggest Indigo, 8 give remainder 0 and so
  // Bronze again. Deleting a tier shifts the count, so a suggestion may repeat a colour in use.
  const nextColor =
    CUSTOMER_TIER_COLORS[tiers.length % CUSTOMER_TIER_COLORS.length] ?? CUSTOMER_TIER_COLORS[0]
  const form = useZodForm({
    schema,
    defaultValues: {
      name: tier?.name ?? '',
      description: tier?.description ?? '',
      color: tier?.color ?? nextColor.value,
    },
    onSubmit: save.mutateAsync,
  })
  // Native radios with a shared name let the arrow keys move between swatches, and the label names
  // each colour for screen readers. A stored colour outside the palette leaves them all unchecked.
  return (
    <FormDialog
      form={form}
      size="sm"
      title={tier ? 'Edit Tier' : 'Create Tier'}
      submitLabel={tier ? 'Update' : 'Create'}
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Name" placeholder="e.g., Gold" />
      <TextField form={form} name="description" label="Description" placeholder="e.g., Valued customers" />
      <ControlField form={form} name="color" label="Color">
        {(control) => (
          <div role="radiogroup" aria-label="Color" className="flex flex-wrap gap-2.5">
            {CUSTOMER_TIER_COLORS.map(({ value, label }) => (
              <input
                key={value}
                type="radio"
                name="color"
                aria-label={label}
                checked={control.value === value}
                onChange={() => control.onValueChange(value)}
                style={{ backgroundColor: value }}
                className="focus-ring size-8 cursor-pointer appearance-none rounded-full border border-line ring-ink ring-offset-2 checked:ring-2 pointer-coarse:size-11"
              />
            ))}
          </div>
        )}
      </ControlField>
    </FormDialog>
  )
}
