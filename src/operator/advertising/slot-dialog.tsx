/*
 * Renders the form for creating or editing an ad slot. Submitted values pass through the schema,
 * then, if the edit switches off a slot that was active, through the closing question, and last to
 * the save mutation. A no to that question ends the submit with nothing saved and the dialog still
 * open. Slots with an id are merged with a fresh read before saving, while new ones get an id made
 * here.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { AD_PLACEMENT_LABELS } from '@/services/placements/ad-vocabulary'
import { listAdSlots } from '@/services/placements/ads-client'
import {
  ControlField,
  NumberField,
  RadioField,
  SelectField,
  SwitchField,
  TextareaField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { choicesOf } from '@/shared/placements/choices'
import { Button } from '@/ui/button'
import {
  AD_CONTEXT_SCOPES,
  AD_PLACEMENT_KINDS,
  AD_PRICING_MODEL_NAMES,
  AD_PRICING_MODELS,
  AD_SLOT_CHANNELS,
  toggleModel,
} from './advertising-rules'
import { ADVERTISING_KEYS, type AdSlotDraft, upsertAdSlot } from './advertising-service'
import { useSlotClosing } from './use-slot-closing'

/**
 * Key and name are trimmed, so " homepage_hero " is saved as "homepage_hero". A blank or zero
 * capacity becomes 1, which means a slot has room for at least one ad unless a negative number
 * gets past the field's own minimum.
 */
const schema = z.object({
  slot_key: z.string().trim(),
  name: z.string().trim(),
  description: optionalText(),
  channel: z.enum(AD_SLOT_CHANNELS),
  placement_kind: z.enum(AD_PLACEMENT_KINDS),
  capacity: z
    .number()
    .nullable()
    .transform((capacity) => capacity || 1),
  context_scope: z.enum(AD_CONTEXT_SCOPES),
  pricing_models: z.array(z.string()),
  contention_strategy: z.enum(['first_come', 'auction']),
  auction_type: z.enum(['second_price', 'first_price']),
  disclosure_label: z.string(),
  is_active: z.boolean(),
})

/**
 * The values must match the contention_strategy enum in the schema. The auction value also decides
 * whether the auction type field is shown and whether its choice is saved.
 */
const STRATEGIES = [
  {
    value: 'first_come',
    label: 'First-come (pre-booking)',
    hint: 'A window is exclusively held by whoever books and pays first, up to capacity. Predictable; best for smaller marketplaces.',
  },
  {
    value: 'auction',
    label: 'Auction',
    hint: 'Bookings bid for the same window; highest bids win up to capacity. Revenue-maximizing; best for high-demand slots.',
  },
]

/**
 * Under second price, bids of 10 and 8 make the winner pay 8; under first price the winner pays
 * 10.
 */
const AUCTION_TYPES = [
  { value: 'second_price', label: 'Second price (winner pays the runner-up bid)' },
  { value: 'first_price', label: 'First price (winner pays their own bid)' },
]

/**
 * Takes a draft for both cases: a slot without an id is created, one with an id is updated. The
 * closing dialog is rendered inside the form dialog, since the question is asked while the form is
 * still open.
 */
export function SlotDialog({ slot, onClose }: { slot: AdSlotDraft; onClose: () => void }) {
  const { closing, dialog } = useSlotClosing()
  // Kept in state so that a repeated submit of the same new slot carries the same id.
  const [id] = useState(newId)
  const save = useAppMutation({
    mutationFn: async (values: AdSlotDraft) => {
      // The inner id belongs to the listed slot and hides the generated one outside. If the slot
      // is gone from the list, the slot as it was opened stands in for it.
      const readAgain = async () => (await listAdSlots()).slots.find(({ id }) => id === slot.id) ?? slot
      // An edit hands over three things: the submitted values, the slot as opened, and a way to
      // read it again. A new slot skips the merge, and its generated id overrides the empty one
      // that came with the values.
      return upsertAdSlot(slot.id ? await mergedRecord(values, slot, readAgain) : { ...values, id })
    },
    invalidates: ADVERTISING_KEYS,
    successToast: slot.id ? 'Slot updated' : 'Slot created',
    errorToast: 'Save failed',
    onClose,
  })
  // Null is not a valid value for the auction type in the schema, so a slot without one starts at
  // second_price. The description likewise starts as an empty string, which a text field can show.
  const form = useZodForm({
    schema,
    defaultValues: {
      ...slot,
      description: slot.description ?? '',
      auction_type: slot.auction_type ?? 'second_price',
    },
    onSubmit: async (values): Promise<void> => {
      // These come from the slot as opened, not from the form, so the question names the slot by
      // its saved name even if the name was edited too.
      const { id, name, is_active } = slot
      // The checks run left to right, so bookings are looked up only for a saved, active slot that
      // is being switched off. New slots, inactive ones and edits that leave the slot active go
      // straight to saving.
      if (id && is_active && !values.is_active && !(await closing.mutateAsync({ id, name }))) return
      // The auction type stays in the form while its field is hidden, so it is cleared here.
      // Choosing first_price and then going back to first_come saves null.
      await save.mutateAsync({
        ...values,
        id,
        auction_type: values.contention_strategy === 'auction' ? values.auction_type : null,
      })
    },
  })
  // Watching these re-renders the dialog as they change. Key and name keep the submit button
  // disabled while either is blank, spaces included, and the strategy shows or hides the auction
  // type.
  const [key, name, strategy] = form.watch(['slot_key', 'name', 'contention_strategy'])
  return (
    <FormDialog
      form={form}
      size="lg"
      title={slot.id ? 'Edit ad slot' : 'New ad slot'}
      submitLabel="Save slot"
      pendingLabel="Saving…"
      submitDisabled={!key.trim() || !name.trim()}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          form={form}
          name="slot_key"
          label="Slot key"
          required
          inputClassName="font-mono"
          placeholder="homepage_hero"
          hint="Stable identifier used by the storefront."
        />
        <TextField form={form} name="name" label="Name" required placeholder="Homepage hero" />
        <TextareaField
          form={form}
          name="description"
          label="Description"
          rows={2}
          className="sm:col-span-2"
        />
        <SelectField
          form={form}
          name="channel"
          label="Channel"
          options={choicesOf(AD_SLOT_CHANNELS, (channel) => AD_PLACEMENT_LABELS[channel])}
        />
        <SelectField
          form={form}
          name="placement_kind"
          label="Placement kind"
          options={choicesOf(AD_PLACEMENT_KINDS)}
          hint="What gets promoted — a product or a whole merchant."
        />
        <NumberField
          form={form}
          name="capacity"
          label="Capacity"
          min={1}
          digits={0}
          hint="How many ads can run in this slot at once."
        />
        <SelectField
          form={form}
          name="context_scope"
          label="Context scope"
          options={choicesOf(AD_CONTEXT_SCOPES)}
          hint="Whether the slot is one shared placement (global) or one per category / search term."
        />
      </div>
      <ControlField
        form={form}
        name="pricing_models"
        label="Pricing models"
        hint="Which billing models merchants may choose for this slot."
      >
        {({ value, onValueChange }) => (
          <div className="flex flex-wrap gap-2">
            {AD_PRICING_MODELS.map((model) => (
              <Button
                key={model}
                size="sm"
                aria-pressed={value.includes(model)}
                className="aria-pressed:border-brand-600 aria-pressed:bg-brand-50 aria-pressed:text-brand-700"
                onClick={() => onValueChange(toggleModel(value, model))}
              >
                {AD_PRICING_MODEL_NAMES[model]}
              </Button>
            ))}
          </div>
        )}
      </ControlField>
      <RadioField
        form={form}
        name="contention_strategy"
        label="Contention strategy"
        look="cards"
        options={STRATEGIES}
      />
      {strategy === 'auction' && (
        <SelectField form={form} name="auction_type" label="Auction type" options={AUCTION_TYPES} />
      )}
      <TextField
        form={form}
        name="disclosure_label"
        label="Disclosure label"
        placeholder="Sponsored"
        hint="Shown to shoppers on every ad in this slot."
      />
      <SwitchField form={form} name="is_active" label="Active" />
      {dialog}
    </FormDialog>
  )
}
