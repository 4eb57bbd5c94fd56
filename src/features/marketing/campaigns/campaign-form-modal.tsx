/*
 * Shows the dialog in which a campaign is created or edited, on top of one form whose starting
 * values and validation come from `campaign-form`. The watched values flow back into the dialog:
 * they choose the hints under the selects, word the discount and decide whether the notice about a
 * marketing provider appears. Dates, times and banners are drawn by fields shared with other
 * offers, which get the same form under a narrower type. Both banner fields share one list of
 * uploads, which the form is given to wait for before it submits. Saving itself is left to the
 * caller through `onSubmit`.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { Campaign } from '@/services/marketing/campaigns-service'
import { CAMPAIGN_CHANNEL_OPTIONS } from '@/services/marketing/marketing-options'
import { ControlField, MoneyField, SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { CheckboxList } from '@/ui/checkbox-list'
import { parseMoney } from '@/ui/money-text'
import { Notice } from '@/ui/notice'
import { deliveryStatusQuery } from '../marketing-service'
import { BannerField, DateRangeFields, TimeRestrictionFields } from '../offer-fields'
import { type OfferValues, STATUS_OPTIONS } from '../offer-form'
import { CAMPAIGN_TYPES, type CampaignFormValues, campaignSchema, campaignValues } from './campaign-form'

/**
 * The values are what the form holds in `budgetType`, and `campaignValues` falls back to
 * 'immediate', so that entry has to stay. A saved value missing from the list simply gets no hint.
 */
const BUDGET_TYPES = [
  {
    value: 'immediate',
    label: 'Immediate (Pay as used)',
    hint: 'Expenses will be charged immediately when promotions are applied',
  },
  {
    value: 'prepaid',
    label: 'Prepaid (Allocate upfront)',
    hint: 'Your books move the budget from the bank to prepaid expenses. Discounts don’t use it up there: lower the budget, or delete the campaign, to move it back.',
  },
]

/**
 * The value 'online' is also compared literally in `useCampaignActions`, which then tells the user
 * that the message names no discount. Change it in both places.
 */
const SALES_CHANNELS = [
  {
    value: 'all',
    label: 'Everywhere',
    hint: 'The discount applies at the till. The built-in storefront gives no campaign discounts.',
  },
  {
    value: 'online',
    label: 'Online store only',
    hint: 'The discount will not be given at the till, and the built-in storefront gives no campaign discounts.',
  },
  {
    value: 'pos',
    label: 'In store only',
    hint: 'The discount applies at the till. It will not be given on online orders.',
  },
]

/**
 * The text 'percentage' decides more than the hint: this dialog and `discountMessage` both compare
 * with it and treat any other value as an amount of money. A new kind of discount therefore needs
 * a case in both.
 */
const DISCOUNT_TYPES = [
  {
    value: 'percentage',
    label: 'Percentage Discount',
    hint: "Discount will be calculated as a percentage of each customer's order total",
  },
  {
    value: 'fixed_amount',
    label: 'Fixed Amount Discount',
    hint: 'Fixed amount will be deducted from each order',
  },
]

/** A select's options, with the hint of the chosen one. */
const explained = (options: typeof BUDGET_TYPES, chosen: string) => ({
  options,
  hint: options.find(({ value }) => value === chosen)?.hint,
})

interface CampaignFormModalProps {
  /**
   * Null means a new campaign: it switches the title and the button label, and makes
   * `campaignValues` fall back to its defaults.
   */
  campaign: Campaign | null
  onSubmit: (values: CampaignFormValues) => Promise<unknown>
  onClose: () => void
}

export function CampaignFormModal({ campaign, onSubmit, onClose }: CampaignFormModalProps) {
  const { formatPrice, currencySymbol } = useCurrency()
  const { mayOpen } = usePermissions()
  // Used only for the notice near the end of the dialog. A slow or failed check hides that notice
  // and does not hold up the form.
  const delivery = useQuery(deliveryStatusQuery(useStoreId()))
  // State without a setter keeps one and the same array for as long as the dialog is mounted. The
  // banner fields and `beforeSubmit` must see the same array, and a fresh one on each render would
  // lose uploads still under way. Changing it in place causes no render, which is fine because
  // nothing displayed depends on it.
  const [uploads] = useState<Promise<unknown>[]>([])
  // The saved start date goes into the schema so that a campaign that has already begun can be
  // saved again with its old date, while a different date in the past is still refused.
  const form = useZodForm({
    schema: campaignSchema(campaign?.start_date),
    defaultValues: campaignValues(campaign, useStoreTimezone()),
    // The array is read when this runs, not when the form is set up, so uploads added in the
    // meantime count. With none it resolves at once, and a single rejected upload rejects the
    // whole wait.
    beforeSubmit: () => Promise.all(uploads),
    onSubmit,
  })
  const offerForm = formPart<OfferValues>(form)
  // Watching without a field name follows the entire form, so the dialog renders again on each
  // change. The hints, the discount label and the notice rely on that to stay current while
  // somebody types.
  const values = form.watch()
  const isPercentage = values.discountType === 'percentage'
  // Text that cannot be parsed, such as a field still empty, counts as 0 here, so the hints can
  // show a price at any moment. Validation parses the text again and does report it.
  const money = (text: string) => formatPrice(parseMoney(text, 2) ?? 0)
  // A percentage is shown as typed: '7.5' gives "7.5% off their order" and an empty field "0% off
  // their order". A fixed amount goes through `money` first, so it appears as a formatted price.
  const discount = isPercentage
    ? `${values.discountValue || 0}% off their order`
    : `${money(values.discountValue)} discount per order`

  // Runs when the time restrictions are switched on, to offer a flash sale an evening window of
  // two hours.
  const suggestFlashHours = () => {
    // Other types get no suggestion, and a start time that is already there, such as one from a
    // saved campaign, leaves both fields as they are.
    if (values.type !== 'flash' || values.startTime) return
    form.setValue('startTime', '17:00')
    form.setValue('endTime', '19:00')
  }

  // The notice needs three things: the delivery check has succeeded, it says nothing can be
  // delivered, and at least one channel is ticked. It informs without blocking the save. The
  // discount uses a money field with an empty currency because its unit, which changes with the
  // discount type, is already in the label. An empty discount also leaves the banner without a
  // discount label.
  return (
    <FormDialog
      form={form}
      title={campaign ? 'Edit Campaign' : 'New Campaign'}
      submitLabel={campaign ? 'Update Campaign' : 'Create Campaign'}
      sentByButton={!campaign}
      onClose={onClose}
    >
      <TextField form={form} required name="name" label="Campaign Name" placeholder="Enter campaign name" />
      <SelectField form={form} name="type" label="Campaign Type" options={CAMPAIGN_TYPES} />
      <DateRangeFields form={offerForm} savedStartDate={campaign?.start_date} />
      <TimeRestrictionFields form={offerForm} noun="Campaign" onEnable={suggestFlashHours} />
      <div className="grid gap-4 sm:grid-cols-2">
        <MoneyField
          form={form}
          required
          name="budget"
          label="Budget"
          placeholder="Enter campaign budget"
          hint="All discounts together. The till gives none that is more than what is left, so with 0 there is none."
        />
        <SelectField
          form={form}
          name="budgetType"
          label="Budget Type"
          {...explained(BUDGET_TYPES, values.budgetType)}
        />
      </div>
      <SelectField
        form={form}
        name="appliesTo"
        label="Where It Applies"
        {...explained(SALES_CHANNELS, values.appliesTo)}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          form={form}
          name="discountType"
          label="Discount Type"
          {...explained(DISCOUNT_TYPES, values.discountType)}
        />
        <MoneyField
          form={form}
          required
          name="discountValue"
          label={`Discount Value (${isPercentage ? '%' : currencySymbol})`}
          currency=""
          placeholder={isPercentage ? 'e.g., 5 (for 5%)' : `e.g., 50 (for ${currencySymbol}50)`}
          hint={`Each customer will get ${discount} (max budget: ${money(values.budget)})`}
        />
      </div>
      <TextField
        form={form}
        name="targetAudience"
        label="Target Audience"
        placeholder="Enter target audience"
        hint="A note for your team: the till gives the discount to every customer, and messages go to everybody who agreed to marketing."
      />
      <ControlField
        form={form}
        name="channels"
        label="Reaching people (optional)"
        hint="Nothing is sent by itself, not on the start date either: save the campaign, then press its Send button (the paper plane) in the list. Your marketing provider sends it to the customers who agreed to marketing. Leave both unticked to run the campaign without announcing it."
      >
        {(control) => <CheckboxList options={CAMPAIGN_CHANNEL_OPTIONS} {...control} />}
      </ControlField>
      {delivery.isSuccess && !delivery.data.can_deliver && values.channels.length > 0 && (
        <Notice tone="warning">
          No marketing provider is connected, so nothing will be sent.{' '}
          {mayOpen('/integrations')
            ? 'Connect one in Integrations and this campaign will use it'
            : 'Once an owner or administrator connects one in Integrations, this campaign will use it'}{' '}
          — you can save the campaign either way.
        </Notice>
      )}
      <BannerField
        form={offerForm}
        noun="Campaign"
        slot="image"
        uploads={uploads}
        discountLabel={
          values.discountValue &&
          `${values.discountType === 'percentage' ? `${values.discountValue}%` : money(values.discountValue)} off`
        }
      />
      <BannerField form={offerForm} noun="Campaign" slot="imageMobile" uploads={uploads} />
      <SelectField form={form} name="status" label="Status" options={STATUS_OPTIONS} />
    </FormDialog>
  )
}
