/*
 * Renders the card on which a store sets, changes or clears the number of days in which returns
 * are accepted. The field holds text, the schema turns it into a number or null, and that value
 * goes through the store mutation to setReturnsWindowDays. A successful save invalidates the
 * cached returns settings, so that whoever reads them fetches the new window.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { setReturnsWindowDays } from './returns-service'

const NO_LIMIT = 'Your storefront will say returns are accepted without naming a period.'

/**
 * The order of the steps matters. Text is trimmed and converted first and checked last, so an
 * empty or blank field becomes null and passes as "no limit", and " 30 " becomes 30. "abc" turns
 * into NaN, which fails like 2.5, 0 and 366 do.
 */
const schema = z.object({
  days: z
    .string()
    .trim()
    .transform((text) => (text ? Number(text) : null))
    .refine(
      (days) => days === null || (Number.isInteger(days) && days >= 1 && days <= 365),
      'Enter a whole number of days between 1 and 365',
    ),
})

export function ReturnWindowSetting({ days }: { days: number | null }) {
  const save = useStoreMutation({
    mutationFn: setReturnsWindowDays,
    invalidates: [['returns', 'settings']],
    // This `days` is the submitted value and shadows the prop, which may still hold the window
    // from before the save.
    successToast: (_, days) => ({
      variant: 'success',
      title: days === null ? 'Return window cleared' : `Return window set to ${days} days`,
      description:
        days === null
          ? NO_LIMIT
          : 'Your storefront can now state this, and requests after it are declined automatically.',
    }),
    errorToast: 'Could not save',
  })
  const form = useZodForm({
    schema,
    values: { days: String(days ?? '') },
    // By now the schema has run, so `values.days` is a number or null and no longer text.
    onSubmit: (values) => save.mutateAsync(values.days),
  })
  // Read from the raw text, so the hint follows the typing before anything is validated or saved.
  const typedDays = form.watch('days').trim()

  return (
    <Card
      className="max-w-2xl"
      title="How long customers have to return"
      description="Counted from the day an order is delivered, or from the order date when delivery is not tracked. In-store sales count from the day of sale."
    >
      <Form form={form}>
        <TextField
          form={form}
          name="days"
          label="Return window"
          inputMode="numeric"
          placeholder="No limit"
          {...useMarkedNumber({})}
          trailing="days"
          inputClassName="max-w-40"
          hint={
            typedDays
              ? `A customer can start a return up to ${typedDays} days after delivery. Later requests are declined automatically, with the date the window closed. So are claims under warranty: lengthen the window while you record one.`
              : `Leave empty to accept returns with no time limit. ${NO_LIMIT}`
          }
        />
        <Notice>
          A stated window is one of the strongest reasons a shopper completes a purchase, so your storefront
          reads this and can show it on a product page or at checkout. It is enforced when a return is
          requested, not only displayed.
        </Notice>
        <SaveBar form={form} label="Save" />
      </Form>
    </Card>
  )
}
