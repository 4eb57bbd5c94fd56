/*
 * Dialog for creating a distance-based pricing tier or editing an existing one; the presence of
 * `tier` decides which. The same form and schema serve both cases. A new tier is sent whole with
 * an id made here, while an edit goes through `mergedEdits`, which gets the submitted fields, the
 * tier as it was opened and a way to read the current one. The dialog closes through the
 * mutation's `onClose`.
 */
import { useState } from 'react'
import type * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { DeliveryPricing, type DeliveryPricingTier } from '@/services/online-store/delivery-pricing'
import { MoneyField, NumberField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'
import { tierSchema } from './delivery-price-schemas'

interface TierDialogProps {
  tier?: DeliveryPricingTier
  /** Proposed for a new tier. */
  priority: number
  onClose: () => void
}

export function TierDialog({ tier, priority, onClose }: TierDialogProps) {
  const { currencyCode } = useCurrency()
  // Passing the function itself makes React call it for the first render's state and keep the
  // result. Submitting again after a failed save therefore sends the same id, not a second one.
  const [id] = useState(newId)
  const save = useStoreMutation({
    mutationFn: async (storeId, fields: z.output<typeof tierSchema>) => {
      if (!tier) return DeliveryPricing.createPricingTier({ ...fields, id, store_id: storeId })
      // Fetches the store's tiers anew and picks out this one, so that a change made elsewhere
      // since the dialog opened can be seen. If the tier is no longer in the list, the opened copy
      // stands in for it.
      const readAgain = async () =>
        (await DeliveryPricing.getPricingTiers(storeId)).find((one) => one.id === tier.id) ?? tier
      return DeliveryPricing.updatePricingTier(tier.id, storeId, await mergedEdits(fields, tier, readAgain))
    },
    invalidates: [['delivery-tiers']],
    onClose,
    successToast: tier ? 'Tier updated successfully' : 'Tier created successfully',
    errorToast: 'Failed to save tier',
  })
  // A stored fee of 0 survives `??` and shows as free delivery; 100 is proposed for a new tier. A
  // stored threshold of 0 becomes null through `||`, the same as having no threshold.
  const form = useZodForm({
    schema: tierSchema,
    defaultValues: {
      tier_name: tier?.tier_name ?? '',
      min_distance_meters: tier?.min_distance_meters ?? 0,
      max_distance_meters: tier?.max_distance_meters ?? 5000,
      delivery_fee: moneyText(tier?.delivery_fee ?? 100, 2),
      free_delivery_threshold: moneyText(tier?.free_delivery_threshold || null, 2),
      priority: tier?.priority ?? priority,
    },
    onSubmit: save.mutateAsync,
  })

  return (
    <FormDialog
      form={form}
      title={tier ? 'Edit Pricing Tier' : 'Add Pricing Tier'}
      submitLabel={tier ? 'Update Tier' : 'Create Tier'}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="tier_name"
        label="Tier Name"
        required
        placeholder="e.g., Local Delivery, Extended Zone"
      />
      <div className="grid grid-cols-2 gap-4">
        <NumberField
          form={form}
          name="min_distance_meters"
          label="Min Distance (m)"
          hint="After a tier up to 2000 m, enter 2001"
          required
        />
        <NumberField form={form} name="max_distance_meters" label="Max Distance (m)" required step={10} />
      </div>
      <MoneyField
        form={form}
        name="delivery_fee"
        label={`Delivery Fee (${currencyCode})`}
        required
        placeholder="0 for free delivery"
      />
      <MoneyField
        form={form}
        name="free_delivery_threshold"
        label={`Free Delivery Threshold (${currencyCode}, optional)`}
        placeholder="e.g., 1000"
        hint="Order amount needed for free delivery in this tier"
      />
      <NumberField form={form} name="priority" label="Priority" hint="Lower number = higher priority" />
    </FormDialog>
  )
}
