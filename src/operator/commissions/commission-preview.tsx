/*
 * Tries a sample sale against the commission rules and shows which rule is charged and what is
 * left for the merchant. The form's values pass through the schema to `resolveCommission`, and the
 * database works out the result; no sum is done here. The `rules` passed in serve only to name the
 * rule that fired and to offer categories, so an outdated list affects labels and not amounts.
 */
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { NumberField, SearchableSelectField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { StatCard } from '@/ui/stat-card'
import { formatPlainAmount } from '../statistics/format-amounts'
import { useStoreOptions } from '../use-store-options'
import { type CommissionRule, resolveCommission } from './commissions-service'

const schema = z.object({
  amount: z.number().nullable(),
  merchant: optionalText(),
  category: optionalText(),
})

export function CommissionPreview({ rules }: { rules: CommissionRule[] }) {
  const { choices, isLoading } = useStoreOptions()
  // It changes no data, but as a mutation it runs on submit and not while the operator types. Its
  // error is shown in the card, so the toast is off.
  const { data, error, mutateAsync } = useAppMutation({
    // An emptied amount arrives as null and is previewed as 0.
    mutationFn: ({ merchant, category, amount }: z.output<typeof schema>) =>
      resolveCommission(merchant, category, amount ?? 0),
    errorToast: false,
  })
  // `mutateAsync` returns a promise, so the form can stay in its submitting state until the answer
  // comes.
  const form = useZodForm({
    schema,
    defaultValues: { amount: 100, merchant: '', category: '' },
    onSubmit: mutateAsync,
  })
  // A null id means that no rule fitted. An id that is not in `rules`, as while the list still
  // loads, is shown by its first eight characters instead of a name.
  const nameOf = (id: string | null) =>
    id ? (rules.find((rule) => rule.id === id)?.name ?? `Rule ${id.slice(0, 8)}`) : 'No rule matched'

  // For any other category the result is that of none.
  const categories = new Map(
    rules.flatMap((rule) =>
      rule.category_id ? [[rule.category_id, rule.category?.name ?? `Category of “${rule.name}”`]] : [],
    ),
  )

  // The category field is drawn only if some rule has a category. Two rules for one category give
  // a single option, since the Map keeps one entry per id, with the label taken from the later
  // rule.
  return (
    <Card
      title="Preview a commission"
      description="Enter a sample order amount (and optionally a merchant or category) to see which rule fires."
    >
      <Form form={form} className="grid items-end gap-4 md:auto-cols-fr md:grid-flow-col">
        <NumberField form={form} name="amount" label="Order amount" min={0} digits={2} step={0.01} />
        <SearchableSelectField
          form={form}
          name="merchant"
          label="Merchant (optional)"
          placeholder="Any merchant"
          searchPlaceholder="Search merchants…"
          options={choices}
          loading={isLoading}
          allowClear
        />
        {categories.size > 0 && (
          <SearchableSelectField
            form={form}
            name="category"
            label="Category (optional)"
            placeholder="Any category"
            searchPlaceholder="Search categories…"
            options={[...categories].map(([value, label]) => ({ value, label }))}
            allowClear
          />
        )}
        <Button type="submit" className="md:justify-self-start" busy={form.isSubmitting}>
          {form.isSubmitting ? 'Calculating…' : 'Preview'}
        </Button>
      </Form>
      {error && (
        <Notice tone="danger" className="mt-4">
          {getErrorMessage(error, 'Preview failed')}
        </Notice>
      )}
      {data && (
        <div role="status" className="mt-4 grid gap-3 md:grid-cols-3">
          <StatCard label="Rule fired" value={nameOf(data.commission_rule_id)} />
          <StatCard label="Commission" value={formatPlainAmount(data.commission_amount)} />
          <StatCard label="Net to merchant" value={formatPlainAmount(data.net_amount)} />
        </div>
      )}
    </Card>
  )
}
