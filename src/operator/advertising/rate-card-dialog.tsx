/*
 * Renders the form for adding or editing one rate card of an ad slot and saves it. A card with an
 * id is edited, one without is new, and that test picks the title, the toast and the way of
 * saving. Submitted values pass through the schema, which fills blanks, and then reach the save
 * mutation, whose success refreshes the advertising queries.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { listAdSlots } from '@/services/placements/ads-client'
import { NumberField, SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { choicesOf } from '@/shared/placements/choices'
import { AD_PRICING_MODEL_NAMES, AD_PRICING_MODELS, AD_RATE_TIERS } from './advertising-rules'
import { ADVERTISING_KEYS, type AdRateCardDraft, upsertAdRateCard } from './advertising-service'

/**
 * Replaces null, as a cleared number field gives, with the fallback. Zero is falsy too, so with a
 * fallback of 1 both null and 0 become 1.
 */
const numberOr = (fallback: number) =>
  z
    .number()
    .nullable()
    .transform((value) => value || fallback)

/**
 * Blank windows become 1 and 90 days, and " eur " is stored as "EUR". The floor price keeps its
 * null, because null means no floor while 0 is a real amount.
 */
const schema = z.object({
  tier: z.enum(AD_RATE_TIERS),
  pricing_model: z.enum(AD_PRICING_MODELS),
  unit_rate: numberOr(0),
  currency: z.string().transform((code) => code.trim().toUpperCase() || 'USD'),
  min_window_days: numberOr(1),
  max_window_days: numberOr(90),
  floor_price: z.number().nullable(),
})

interface RateCardDialogProps {
  card: AdRateCardDraft
  slotName: string
  onClose: () => void
}

export function RateCardDialog({ card, slotName, onClose }: RateCardDialogProps) {
  // Made once per opened dialog, so a second try after a failed save sends the same id.
  const [id] = useState(newId)
  const save = useAppMutation({
    mutationFn: async (values: z.output<typeof schema>) => {
      // Falls back to the card the dialog opened with when the fresh list no longer holds it.
      const readAgain = async () => (await listAdSlots()).rate_cards.find(({ id }) => id === card.id) ?? card
      // Form values win over the card, which supplies the fields the form lacks. For a new card
      // the generated id comes last, so it replaces the draft's empty one.
      return upsertAdRateCard(
        card.id ? await mergedRecord({ ...card, ...values }, card, readAgain) : { ...card, ...values, id },
      )
    },
    invalidates: ADVERTISING_KEYS,
    successToast: card.id ? 'Rate card updated' : 'Rate card added',
    errorToast: 'Save failed',
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: card,
    onSubmit: save.mutateAsync,
  })
  return (
    <FormDialog
      form={form}
      title={card.id ? 'Edit rate card' : 'Add rate card'}
      description={`Slot: ${slotName}`}
      submitLabel="Save rate card"
      pendingLabel="Saving…"
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField form={form} name="tier" label="Tier" options={choicesOf(AD_RATE_TIERS)} />
        <SelectField
          form={form}
          name="pricing_model"
          label="Pricing model"
          options={choicesOf(AD_PRICING_MODELS, (model) => AD_PRICING_MODEL_NAMES[model])}
        />
        <NumberField form={form} name="unit_rate" label="Unit rate" min={0} digits={2} step={0.01} />
        <TextField form={form} name="currency" label="Currency" maxLength={3} inputClassName="uppercase" />
        <NumberField form={form} name="min_window_days" label="Min window (days)" min={1} digits={0} />
        <NumberField form={form} name="max_window_days" label="Max window (days)" min={1} digits={0} />
      </div>
      <NumberField
        form={form}
        name="floor_price"
        label="Floor price (auction)"
        min={0}
        digits={2}
        step={0.01}
        placeholder="No floor"
        hint="Minimum accepted bid for auction slots. Leave blank for none."
      />
    </FormDialog>
  )
}
