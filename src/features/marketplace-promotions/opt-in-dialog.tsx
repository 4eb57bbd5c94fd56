/*
 * Asks for what a store must supply to join a marketplace promotion: its co-fund share and, for
 * the kinds that need one, a promotion of its own. The kind decides whether the select is shown,
 * whether its options are fetched and whether submitting without a choice is refused. A valid
 * submit is turned into the request columns and handed to the join mutation.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { MarketplacePromotion } from '@/services/placements/merchandising-client'
import { FieldError, NumberField, SelectField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { toastError } from '@/ui/toast'
import { formatPromoValue, needsOwnPromotion } from './promo-rules'
import { optInMarketplacePromo, ownPromotionsQuery, PROMO_KEYS } from './promos-service'

/**
 * The schema accepts an empty `ownPromotionId`, because whether one is required depends on the
 * promotion; the submit handler checks that.
 */
const schema = z.object({ ownPromotionId: z.string(), percent: z.number().nullable() })

export function OptInDialog({ promo, onClose }: { promo: MarketplacePromotion; onClose: () => void }) {
  const needsOwn = needsOwnPromotion(promo)
  // Stays idle for kinds that need no promotion of the store's own, so no list is fetched for
  // them.
  const own = useQuery({ ...ownPromotionsQuery(useStoreId()), enabled: needsOwn })
  const join = useStoreMutation({
    mutationFn: optInMarketplacePromo,
    invalidates: PROMO_KEYS,
    successToast: { title: 'Opted in', description: `You joined “${promo.name}”.`, variant: 'success' },
    errorToast: 'Could not opt in',
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { ownPromotionId: '', percent: 0 },
    onSubmit: ({ ownPromotionId, percent }) => {
      // Returning here sends no request and leaves the dialog open with the values entered.
      if (needsOwn && !ownPromotionId) {
        return toastError(
          'Pick one of your store promotions',
          'BOGO / bundle promotions require your own promotion.',
        )
      }
      // The form holds a percentage and the request a fraction: 25 becomes 0.25, and a cleared
      // field counts as 0. An unpicked promotion goes out as null, not as an empty string.
      return join.mutateAsync({
        marketplace_promotion_id: promo.id,
        merchant_promotion_id: ownPromotionId || null,
        cofund_share: (percent ?? 0) / 100,
      })
    },
  })
  return (
    <FormDialog
      form={form}
      title={`Opt into “${promo.name}”`}
      description={`${formatPromoValue(promo)} — the built-in storefront lowers no price for it.`}
      submitLabel="Confirm opt-in"
      pendingLabel="Joining…"
      onClose={onClose}
    >
      {needsOwn && (
        <SelectField
          form={form}
          name="ownPromotionId"
          label="Your store promotion"
          hint="BOGO / bundle promotions reference your own products, so you supply the promotion."
          options={[{ value: '', label: 'Select a promotion…' }, ...(own.data ?? [])]}
        />
      )}
      <FieldError>{needsOwn && own.isError && 'Your promotions could not be loaded.'}</FieldError>
      <NumberField
        form={form}
        name="percent"
        label="Your co-fund share (%)"
        min={0}
        max={100}
        digits={0}
        hint="The share of the discount you fund. It is recorded, but not deducted from your payouts."
      />
    </FormDialog>
  )
}
