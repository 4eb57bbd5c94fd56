/*
 * Shows the form that creates a marketplace promotion or edits an existing one, depending on
 * whether `promo` is given. `valuesOf` turns the promotion into form values, the zod schema parses
 * them on submit, and the mutation hands the result to the create or update call of the service.
 * The chosen funding model steers the form while it is open: it limits the promo types on offer
 * and decides whether the notice about merchants is shown.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import type { MarketplacePromotion } from '@/services/placements/merchandising-client'
import { editedFields } from '@/shared/forms/edited-fields'
import {
  DateField,
  NumberField,
  RadioField,
  SelectField,
  TextareaField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { choicesOf } from '@/shared/placements/choices'
import { Notice } from '@/ui/notice'
import {
  createMarketplacePromotion,
  PROMOTION_KEYS,
  type PromotionBody,
  updateMarketplacePromotion,
} from './merchandising-service'
import {
  MARKETPLACE_PROMO_SCOPES,
  MARKETPLACE_PROMO_STATUSES,
  MARKETPLACE_PROMO_TYPE_LABELS,
  MARKETPLACE_PROMO_TYPES,
  OPERATOR_FUNDED_PROMO_TYPES,
  PROMO_FUNDING_LABELS,
} from './merchandising-vocabulary'

/**
 * Spread into the three amount fields alike. It also applies to `value` when that is a percentage,
 * so 12.5 percent can be entered.
 */
const AMOUNT = { min: 0, digits: 2, step: 0.01 }
/**
 * An emptied number field holds null, and `Number(null)` is 0, so a cleared value or minimum
 * purchase is saved as 0. The cap doesn't use this, because there null means that no cap is set,
 * which differs from a cap of 0.
 */
const numberOrZero = z.number().nullable().transform(Number)

/**
 * zod drops keys that aren't listed here. That matters because `valuesOf` spreads a whole
 * promotion into the form, including its id. A new form field must be added here as well, or its
 * value is lost in parsing.
 */
const schema = z.object({
  name: z.string().trim(),
  description: optionalText(),
  funding_model: z.enum(['operator', 'opt_in']),
  promo_type: z.enum(MARKETPLACE_PROMO_TYPES),
  value: numberOrZero,
  min_purchase: numberOrZero,
  operator_funded_cap: z.number().nullable(),
  scope: z.enum(MARKETPLACE_PROMO_SCOPES),
  status: z.enum(MARKETPLACE_PROMO_STATUSES),
  start_date: optionalText(),
  end_date: optionalText(),
  start_time: optionalText(),
  end_time: optionalText(),
})

const FUNDING = [
  {
    value: 'operator',
    label: PROMO_FUNDING_LABELS.operator,
    hint: 'You absorb the discount from your commission. Percentage or fixed only — merchants are paid in full.',
  },
  {
    value: 'opt_in',
    label: PROMO_FUNDING_LABELS.opt_in,
    hint: 'Merchants choose to join and co-fund their share. Supports BOGO / bundle (merchant-authored).',
  },
]

/**
 * The order is deliberate: the defaults come first, a given promotion overrides them, and the
 * nullable texts come last. Those are set again after the spread because inputs need a string: a
 * stored `start_date` of null would otherwise replace the empty text.
 */
const valuesOf = (promo?: MarketplacePromotion): z.input<typeof schema> => ({
  name: '',
  funding_model: 'operator',
  promo_type: 'percentage',
  value: 0,
  min_purchase: 0,
  operator_funded_cap: null,
  scope: 'all',
  status: 'draft',
  ...promo,
  description: promo?.description ?? '',
  start_date: promo?.start_date ?? '',
  end_date: promo?.end_date ?? '',
  start_time: promo?.start_time ?? '',
  end_time: promo?.end_time ?? '',
})

export function PromotionDialog({ promo, onClose }: { promo?: MarketplacePromotion; onClose: () => void }) {
  // `newId` is passed as an initialiser, so it runs when the dialog mounts and not again on
  // re-renders. A second attempt after a failed save thus sends the same id, which the create call
  // uses as its idempotency key. Editing uses `promo.id` instead.
  const [id] = useState(newId)
  const save = useAppMutation({
    // An edit passes on only a partial body, and `updateMarketplacePromotion` fills the rest from
    // the promotion as it is stored at that moment. Sending the full form instead would write back
    // fields that someone else changed while the dialog was open.
    mutationFn: (body: PromotionBody) =>
      promo
        ? updateMarketplacePromotion(promo.id, editedFields(body, promo, ['promo_type', 'value']))
        : createMarketplacePromotion(id, body),
    invalidates: PROMOTION_KEYS,
    successToast: promo ? 'Promotion updated' : 'Promotion created',
    errorToast: 'Save failed',
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: valuesOf(promo),
    // The form has no field for `scope_value` and the schema doesn't let it through, so it is
    // added here: the stored value on an edit, an empty object for a new promotion.
    onSubmit: (values) => save.mutateAsync({ ...values, scope_value: promo?.scope_value ?? {} }),
  })
  // Watching these three re-renders the dialog as they change. The name enables the submit button,
  // the funding model selects the options and the notice, and the type words the hint below the
  // value.
  const [name, funding, type] = form.watch(['name', 'funding_model', 'promo_type'])
  const isOperatorFunded = funding === 'operator'
  return (
    <FormDialog
      form={form}
      size="lg"
      title={promo ? 'Edit promotion' : 'New marketplace promotion'}
      submitLabel="Save promotion"
      pendingLabel="Saving…"
      submitDisabled={!name.trim()}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="Name"
        required
        placeholder="Summer Sale — 20% off everything"
      />
      <TextareaField form={form} name="description" label="Description" rows={2} />
      <RadioField
        form={form}
        name="funding_model"
        label="Funding model"
        look="cards"
        options={FUNDING}
        onValueChange={(chosen) => {
          // Operator funding offers only percentage and fixed. Switching to it with `bogo`
          // selected sets `percentage`, while `fixed` stays as it is. Without this the form would
          // keep a type that the select no longer lists, and the schema wouldn't stop it, since it
          // accepts all four types under either funding model.
          if (chosen === 'operator' && type !== 'fixed') form.setValue('promo_type', 'percentage')
        }}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          form={form}
          name="promo_type"
          label="Promo type"
          options={choicesOf(
            isOperatorFunded ? OPERATOR_FUNDED_PROMO_TYPES : MARKETPLACE_PROMO_TYPES,
            (one) => MARKETPLACE_PROMO_TYPE_LABELS[one],
          )}
          hint={isOperatorFunded ? 'Operator-funded promos must be percentage or fixed.' : undefined}
        />
        <NumberField
          form={form}
          name="value"
          label="Value"
          hint={type === 'percentage' ? 'Percent off (e.g. 20).' : 'Amount off.'}
          {...AMOUNT}
        />
        <NumberField form={form} name="min_purchase" label="Min purchase" {...AMOUNT} />
        <NumberField
          form={form}
          name="operator_funded_cap"
          label="Operator-funded cap"
          placeholder="No cap"
          hint="Budget guard for operator-funded spend."
          {...AMOUNT}
        />
        <SelectField form={form} name="scope" label="Scope" options={choicesOf(MARKETPLACE_PROMO_SCOPES)} />
        <SelectField
          form={form}
          name="status"
          label="Status"
          options={choicesOf(MARKETPLACE_PROMO_STATUSES)}
        />
        <DateField form={form} name="start_date" label="Start date" />
        <DateField form={form} name="end_date" label="End date" />
        <TextField form={form} name="start_time" type="time" label="Daily start time (optional)" />
        <TextField form={form} name="end_time" type="time" label="Daily end time (optional)" />
      </div>
      {!isOperatorFunded && (
        <Notice>
          Merchants will see this promotion in their Marketplace Promos page and can opt specific store
          promotions (including BOGO / bundle) in. Their co-fund share is recorded, but not deducted from
          payouts.
        </Notice>
      )}
    </FormDialog>
  )
}
