/*
 * Offers ready-made expense categories for a type of business and creates the ticked ones in a
 * single call. The ticked ids live in the parent, so two ways of closing differ: finish empties
 * them, while dismissing the dialog leaves them for the next opening. Templates are loaded per
 * business type, and each row is compared with the categories passed in, to mark names that the
 * store already has. A creation can succeed in part, so its counts and errors decide which toast
 * appears and whether the dialog closes.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  createExpenseCategoriesFromTemplates,
  EXPENSE_TEMPLATE_BUSINESS_TYPES,
  type ExpenseCategoryTemplate,
  expenseCategoryTemplatesQuery,
} from '@/services/expenses/category-templates'
import type { ExpenseCategory } from '@/services/expenses/expense-category-service'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Select } from '@/ui/select'

const BUSINESS_TYPES = [
  { value: '', label: 'Select your business type' },
  ...EXPENSE_TEMPLATE_BUSINESS_TYPES.map(({ value, label, description }) => ({
    value,
    label: `${label} - ${description}`,
  })),
]

/**
 * Serves two cases: a request that fails outright, and one that answers with errors in its result.
 */
const FAILED = 'Failed to create categories from templates'

interface Props {
  categories: ExpenseCategory[]
  chosen: string[]
  onChosenChange: (ids: string[]) => void
  onClose: () => void
}

export function CategoryTemplatesDialog({ categories, chosen, onChosenChange, onClose }: Props) {
  const { formatPrice } = useCurrency()
  // Starts at the first business type, so a list loads at once. The empty value comes up when the
  // user picks the placeholder.
  const [businessType, setBusinessType] = useState<string>(EXPENSE_TEMPLATE_BUSINESS_TYPES[0].value)
  // The empty value names no business type to ask for, so the query is held back until one is
  // picked.
  const query = useQuery({
    ...expenseCategoryTemplatesQuery(useStoreId(), businessType),
    enabled: businessType !== '',
  })
  // Runs on Cancel and after a creation without errors. The dialog's own onClose bypasses it,
  // which keeps the ticks.
  const finish = () => {
    onChosenChange([])
    onClose()
  }
  const create = useStoreMutation({
    mutationFn: createExpenseCategoriesFromTemplates,
    invalidates: [['expenses', 'categories']],
    // Errors come first, even if some categories were created. Without errors, 3 created and 2
    // skipped give a success toast that also mentions the 2, whereas 0 created and 2 skipped give
    // an info toast.
    successToast: ({ created, skipped, errors }) =>
      errors.length > 0
        ? { variant: 'destructive', title: FAILED, description: errors.join(' ') }
        : {
            variant: created > 0 ? 'success' : 'info',
            title: created > 0 ? `Successfully created ${created} categories` : 'No categories were created',
            description:
              skipped > 0 ? `${skipped} skipped: the name exists, or was deleted before.` : undefined,
          },
    errorToast: FAILED,
    // Errors in the result keep the dialog open with the ticks in place, although the request
    // itself succeeded.
    onSuccess: ({ errors }) => errors.length === 0 && finish(),
  })

  // Both sides are lowercased, so an existing “rent” also marks a template named “Rent”.
  const names = new Set(categories.map(({ name }) => name.toLowerCase()))
  // Ticking builds a new array with the id added and unticking filters it out, so the parent's
  // state is replaced and not altered in place.
  const row = ({ id, category_name, ...template }: ExpenseCategoryTemplate) => {
    const exists = names.has(category_name.toLowerCase())
    // An empty description drops out of the hint through filter, which leaves the account alone; a
    // missing account code shows as a dash.
    return (
      <li
        key={id}
        className={cn('flex flex-wrap items-start justify-between gap-2 px-3 py-2.5', exists && 'bg-canvas')}
      >
        <Checkbox
          label={category_name}
          hint={[template.description, `Account: ${template.account_code ?? '—'}`]
            .filter(Boolean)
            .join(' · ')}
          disabled={exists}
          checked={chosen.includes(id)}
          onCheckedChange={(on) =>
            onChosenChange(on ? [...chosen, id] : chosen.filter((other) => other !== id))
          }
        />
        <div className="flex items-center gap-2 text-sm tabular-nums">
          {exists && <Badge tone="success">Already exists</Badge>}
          <Badge tone={template.is_essential ? 'brand' : 'neutral'}>
            {template.is_essential ? 'Essential' : 'Optional'}
          </Badge>
          {formatPrice(template.default_budget)}
        </div>
      </li>
    )
  }

  // Changing the business type does not touch chosen. Ticks made under one type therefore stay
  // while another is on view, count in the button's label and go into the same request.
  return (
    <Dialog
      title="Add Categories from Templates"
      size="lg"
      onClose={onClose}
      bodyClassName="flex flex-col gap-4"
      footer={
        <>
          <Button onClick={finish}>Cancel</Button>
          <Button
            variant="primary"
            busy={create.isPending}
            disabled={chosen.length === 0}
            onClick={() => create.mutate(chosen)}
          >
            {create.isPending ? 'Creating...' : `Create ${chosen.length} Categories`}
          </Button>
        </>
      }
    >
      <Field label="Business Type">
        <Select options={BUSINESS_TYPES} value={businessType} onValueChange={setBusinessType} />
      </Field>
      {businessType && (
        <QueryState query={query} errorTitle="Failed to load category templates">
          {(templates) => {
            const isAll = chosen.length === templates.length
            return (
              <>
                <div className="flex flex-wrap items-center gap-2">
                  <h3 className="grow font-medium text-sm">Available Categories</h3>
                  <Button
                    size="sm"
                    onClick={() => onChosenChange(isAll ? [] : templates.map(({ id }) => id))}
                  >
                    {isAll ? 'Deselect All' : 'Select All'}
                  </Button>
                  <Badge>{`${chosen.length} selected`}</Badge>
                </div>
                <ul className="divide-y divide-line-soft rounded-lg border border-line">
                  {templates.map(row)}
                </ul>
              </>
            )
          }}
        </QueryState>
      )}
    </Dialog>
  )
}
