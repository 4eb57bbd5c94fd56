/*
 * Draws the optional part of the gift card form: redemption rules first, then restrictions on cart
 * size, hours and days. The fields read and write the shared form by name and keep no copy of
 * their own, and the schema does the checking. The percentage and the number of redemptions depend
 * on each other, so the latter is either typed or worked out from the former.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { WEEKDAY_OPTIONS } from '@/services/marketing/marketing-options'
import { ControlField, MoneyField, NumberField, TextField } from '@/shared/forms/fields'
import { CheckboxList } from '@/ui/checkbox-list'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { type GiftCardForm, redemptionsFor } from './gift-card-form'

const HEADING = 'border-line-soft border-t pt-4 font-semibold text-ink text-sm'

/**
 * Watches the percentage, so it switches between an input and a calculated figure as soon as that
 * field is filled or cleared.
 */
function Redemptions({ form }: { form: GiftCardForm }) {
  const [percentage, typed] = form.watch(['percentage', 'redemptions'])
  // Called before the branch although just the editable field uses it, because React needs the
  // same hooks in the same order on every render.
  const marked = useMarkedNumber({})
  // A share of 30 shows 4, as three uses would spend only 90 percent. A share of 0 or above 100
  // gives no number, so the text appears instead. What was typed earlier stays in the form and is
  // still checked, which is why its error is shown here too.
  if (percentage !== null) {
    return (
      <Field
        label="Maximum Redemptions"
        error={form.formState.errors.redemptions?.message}
        hint="Auto-calculated based on usage percentage. What is left after that many uses can't be spent."
      >
        <Input disabled readOnly value={redemptionsFor(percentage) ?? 'Auto-calculated'} />
      </Field>
    )
  }
  // Blank text becomes null in the schema, which stands for no limit.
  return (
    <TextField
      form={form}
      name="redemptions"
      label="Maximum Redemptions"
      inputMode="numeric"
      placeholder="1"
      {...marked}
      hint={
        typed
          ? 'Maximum times this gift card can be redeemed. Leave blank for unlimited redemptions.'
          : 'Leave blank for unlimited redemptions, or set a maximum number of uses.'
      }
    />
  )
}

export function RuleFields({ form }: { form: GiftCardForm }) {
  const { currencyCode } = useCurrency()
  // Both times live in one form field, so each input copies the current pair and replaces its own
  // half; passing on just the new half would drop the other. They stay plain text until the schema
  // checks them together: both blank or both valid. The days are a list that the checkboxes change
  // as a whole.
  return (
    <>
      <h3 className={HEADING}>Redemption Rules (Optional)</h3>
      <div className="grid gap-4 sm:grid-cols-2">
        <MoneyField
          form={form}
          name="minimumPurchase"
          label={`Minimum Purchase Amount (${currencyCode})`}
          placeholder="0.00"
          hint="Minimum cart value required to use this gift card"
        />
        <NumberField
          form={form}
          name="percentage"
          label="Maximum Usage Percentage (%)"
          digits={2}
          placeholder="100"
          hint="Maximum percentage of its value that can be used per transaction (0-100)"
        />
        <Redemptions form={form} />
      </div>
      <h3 className={HEADING}>Advanced Restrictions (Optional)</h3>
      <div className="grid gap-4 sm:grid-cols-2">
        <NumberField
          form={form}
          name="minimumItems"
          label="Minimum Items in Cart"
          placeholder="Leave blank for no minimum"
          hint="Minimum number of items required in cart to use this gift card"
        />
        <ControlField
          form={form}
          name="hours"
          label="Allowed Time Range"
          hint="Time window when gift card can be used (24-hour format)"
        >
          {({ value, onValueChange }) => (
            <div className="flex items-center gap-2 text-ink-soft text-sm">
              <Input
                placeholder="09:00"
                value={value.start}
                onValueChange={(start) => onValueChange({ ...value, start })}
              />
              to
              <Input
                id="allowed-until"
                aria-label="Allowed until"
                placeholder="18:00"
                value={value.end}
                onValueChange={(end) => onValueChange({ ...value, end })}
              />
            </div>
          )}
        </ControlField>
      </div>
      <ControlField
        form={form}
        name="days"
        label="Allowed Days"
        hint="Days of the week when this gift card can be redeemed"
      >
        {(control) => <CheckboxList options={WEEKDAY_OPTIONS} {...control} />}
      </ControlField>
    </>
  )
}
