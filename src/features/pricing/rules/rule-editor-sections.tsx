/*
 * Supplies three parts of the rule editor: a price preview for one product, the conditions on who
 * gets the rule, and the optional dates, times and notes. All of them work on the form passed in
 * by the editor and watch its fields, so an edit in one part shows in the others at once. They
 * save nothing themselves. The preview calculates with the same functions as the product
 * overrides, which keeps the two in agreement.
 */
import { useState } from 'react'
import { RFM_SEGMENT_NAMES } from '@/services/customers/rfm-segments'
import { convertPrice } from '@/services/pricing/price-conversion'
import { WEEKDAY_KEYS } from '@/services/pricing/pricing-rules'
import {
  DateField,
  MultiSelectField,
  SelectField,
  SwitchField,
  TextareaField,
  TextField,
} from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { namedOptions } from '../labels'
import { priceIn } from '../price-in'
import type { PricingChoices } from '../pricing-queries'
import { inBaseCurrency, priceUnder } from '../products/price-preview'
import type { EditorSubject, RuleFields, RuleValues } from './rule-form'

interface SectionProps {
  form: ZodForm<RuleFields, RuleValues>
  choices: PricingChoices
}

/**
 * Builds a provisional rule from the unsaved fields and prices the product with it, so the effect
 * is visible before anything is stored.
 */
export function ProductPreview({
  form,
  choices,
  product,
}: SectionProps & { product: NonNullable<EditorSubject['product']> }) {
  const { baseCurrency, currencies } = choices
  const { name, type, value, currency } = form.watch()
  // The form's word for all currencies becomes null, the same form in which ruleChanges writes it
  // to a rule.
  const currency_code = currency === 'all' ? null : currency
  // Comes back empty when the currency has no exchange rate, which triggers the warning below. An
  // empty value counts as 0 just to keep the calculation going, as the final price is hidden until
  // a value is entered.
  const rule = inBaseCurrency({ name, rule_type: type, discount_value: value ?? 0, currency_code }, choices)
  // Works without a rule too: a product at 80 with an online sale price of 75 then comes out at
  // 75.
  const final = priceUnder(product, rule)
  // The base currency is already shown above, and a currency whose rate is missing or 0 has
  // nothing to convert with.
  const others = currencies.filter((one) => one.currency_code !== baseCurrency && one.exchange_rate)
  // Both the struck-out and the final price pass through here, from the base currency, so they are
  // converted and rounded alike.
  const converted = (amount: number, code: string) =>
    convertPrice(amount, baseCurrency, code, currencies).convertedPrice.toFixed(2)
  return (
    <div className="flex flex-col gap-1 rounded-lg bg-canvas p-3 text-sm tabular-nums">
      <p className="font-medium">{`Applying to: ${product.name}`}</p>
      <p>{`Base Price: ${baseCurrency} ${product.price.toLocaleString()}`}</p>
      {value !== null && (
        <p className="font-medium text-success-ink">{`Final Price: ${priceIn(baseCurrency, final)}`}</p>
      )}
      {!rule && (
        <p className="text-warning-ink">{`Takes nothing off until ${currency} has an exchange rate.`}</p>
      )}
      {value !== null && others.length > 0 && (
        <details>
          <summary className="cursor-pointer text-brand-700">{`View in other currencies (${others.length})`}</summary>
          {others.map(({ currency_code: code, is_auto_conversion }) => (
            <p key={code}>
              {code}: <s>{converted(product.price, code)}</s> → {converted(final, code)}{' '}
              {is_auto_conversion && '(Auto)'}
            </p>
          ))}
        </details>
      )}
    </div>
  )
}

export function ConditionsSection({ form, choices }: SectionProps) {
  const { currency, regions, segment, tier } = form.watch()
  // Counts kinds of condition, not values: three regions and a tier make 2.
  const inUse = [regions.length > 0, segment, tier].filter(Boolean).length
  // A rule for all currencies may use every region. Otherwise only those on the rule's own
  // currency are offered, for the reason that the note below gives.
  const offeredRegions = choices.regions.filter((one) => currency === 'all' || one.currency === currency)
  // Chosen regions that are not on offer, for example because they are no longer configured. They
  // are added to the options, as otherwise the rule would keep a region that the user could
  // neither see nor remove.
  const unmappedRegions = regions.filter((name) => !offeredRegions.some((one) => one.name === name))
  const narrowedNote = ` Showing only regions that use ${currency}, since a region on another currency could never match this rule.`
  return (
    <section className="flex flex-col gap-3">
      <div>
        <h3 className="flex items-center gap-2 font-semibold text-sm">
          Conditions {inUse > 0 && <Badge tone="brand">{`${inUse} active`}</Badge>}
        </h3>
        <p className="text-ink-faint text-xs">Rule applies when ALL selected conditions are met.</p>
      </div>
      <MultiSelectField
        form={form}
        name="regions"
        label="Geographic Region"
        placeholder="Any Region"
        searchPlaceholder="Select Regions (multi-select)"
        hint={`Regions are configured in Currency Management. The built-in storefront doesn't know where a shopper is, so a rule for a region never applies there.${currency === 'all' ? '' : narrowedNote}`}
        options={[
          ...offeredRegions.map((one) => ({
            value: one.name,
            label: `${one.displayName} (${one.currency})`,
          })),
          ...namedOptions(unmappedRegions),
        ]}
      />
      <fieldset className="grid gap-3 sm:grid-cols-2">
        <legend className="mb-1.5 font-medium text-ink-soft text-sm">Customer</legend>
        <SelectField
          form={form}
          name="segment"
          label="RFM Segment"
          options={[{ value: '', label: 'Any Segment' }, ...namedOptions(RFM_SEGMENT_NAMES)]}
        />
        <SelectField
          form={form}
          name="tier"
          label="Customer Tier"
          options={[
            { value: '', label: 'Any Tier' },
            ...namedOptions([...choices.tiers.map((one) => one.name), tier].filter(Boolean)),
          ]}
        />
        <p className="text-ink-faint text-xs sm:col-span-2">
          Shoppers pay the price for their segment or tier once they are signed in to an account with a
          confirmed email address. “Mail Me a Link” above their orders there confirms it.
        </p>
      </fieldset>
    </section>
  )
}

export function AdvancedOptions({ form }: Pick<SectionProps, 'form'>) {
  // Switching the restrictions off hides the times and days but leaves them in the form, so they
  // return when it is switched on again. On saving, ruleChanges then writes an empty list of days
  // and leaves the times out.
  const { hasTimes, days } = form.watch()
  // Of the fields in this section, these are the two on which the schema's cross-field checks
  // report. While the section is closed, a refused save would give no visible reason.
  const { endDate, endTime } = form.formState.errors
  // Stays open once it has, as an edit clears the error.
  const [isOpened, setIsOpened] = useState(false)
  // Sets state during rendering, which React allows for a component's own state and answers by
  // rendering again straight away. The check of isOpened is what ends the cycle; without it the
  // error would cause an endless loop.
  if ((endDate || endTime) && !isOpened) setIsOpened(true)
  // Removes a chosen day or appends a new one, so the list follows the order of the clicks and not
  // of the week. A value set by code doesn't count as an edit by itself: shouldDirty makes the
  // dialog treat it as unsaved.
  const toggleDay = (day: string) =>
    form.setValue('days', days.includes(day) ? days.filter((one) => one !== day) : [...days, day], {
      shouldDirty: true,
    })
  return (
    <Accordion className="shrink-0">
      <AccordionItem defaultOpen={isOpened}>
        <AccordionTrigger>Advanced Options</AccordionTrigger>
        <AccordionContent>
          <div className="grid gap-3 sm:grid-cols-2">
            <p className="text-ink-faint text-xs sm:col-span-2">
              A rule prices an order only when it is Active <em>and</em> inside this date window. Leave the
              dates empty for a rule that runs until you switch it off.
            </p>
            <DateField form={form} name="startDate" label="Start Date (optional)" />
            <DateField form={form} name="endDate" label="End Date (optional)" />
            <SwitchField
              form={form}
              name="hasTimes"
              label="Enable Time Restrictions"
              aria-label="Enable time restrictions"
              className="sm:col-span-2"
            />
            {hasTimes && (
              <>
                <TextField form={form} name="startTime" type="time" label="Start Time" />
                <TextField form={form} name="endTime" type="time" label="End Time" />
                <fieldset className="flex flex-wrap gap-1.5 sm:col-span-2">
                  <legend className="mb-1.5 font-medium text-ink text-sm">Days of Week</legend>
                  {WEEKDAY_KEYS.map((day) => (
                    <Button
                      key={day}
                      size="sm"
                      variant={days.includes(day) ? 'primary' : undefined}
                      aria-pressed={days.includes(day)}
                      onClick={() => toggleDay(day)}
                    >
                      {day.charAt(0).toUpperCase() + day.slice(1, 3)}
                    </Button>
                  ))}
                </fieldset>
              </>
            )}
            <TextareaField
              form={form}
              name="description"
              label="Description (optional)"
              rows={2}
              placeholder="Add notes about this pricing rule..."
              className="sm:col-span-2"
            />
          </div>
        </AccordionContent>
      </AccordionItem>
    </Accordion>
  )
}
