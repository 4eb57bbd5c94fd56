/*
 * Lets the user pick an expense's category or create one in place, and explains in bookkeeping
 * terms what the picked name implies. The hint depends on the name alone: hintFor tests it against
 * the patterns in HINTS and stacks the texts that match. CategoryField has two faces, a select
 * while newName is null and a text input otherwise; that state belongs to the parent, as does the
 * chosen id. A new category is first created through the service, then reported through
 * onValueChange, and the select comes back last.
 */
import { useQuery } from '@tanstack/react-query'
import type { KeyboardEvent, ReactNode } from 'react'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { createExpenseCategory, expenseCategoriesQuery } from '@/services/expenses/expense-category-service'
import type { Expense } from '@/services/expenses/expense-service'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'

/** Sales tax, under the names that people give it in their own countries. */
const SALES_TAX =
  'tax(es)?|vat|gst|hst|btw|(omzet)?belasting(en|dienst)?|mwst|ust|(umsatz|mehrwert|vor)?steuern?|tva|iva|\\w*moms(?! (&|and))\\w*|mva|alv|pdv|dph|kdv'

/** Costs of running a shop. Whatever else a category is named after, such as coffee or phones, may be what the store sells. */
const OVERHEADS = [
  'rent(als?)?|leas\\w+|utilit\\w+|electricity|internet|telephone|salar\\w+|wages?|payroll|staff|labou?r|contract\\w*|freelanc\\w+',
  'marketing|advert\\w*|promot\\w+|insurance|bank(ing|ed)?|takings|fees?|charges|interest|professional|account\\w*|legal|consult\\w+|travel|transport\\w*',
  'fuel|petrol|taxis?|wi-?fi|parking|repairs|maintenance|handling|delivery|shipping|couriers?|postage|displays|software|website|hosting|subscriptions?',
  SALES_TAX,
  'licen[cs]\\w+|permits?|training|depreciation|loans?|payable|drawings|owners?|pay|ourselves|myself|refunds?|discounts?|donations?',
].join('|')
/**
 * Matches in two ways. A word such as “stock” or “material” counts anywhere in the name; otherwise
 * a name counts unless it holds one of OVERHEADS as a whole word, or is nothing but a listed
 * phrase such as “phone bill”. So “Phones” matches, as the second lookahead wants the name to end
 * or go on with “ bill” and the like right after “phone”, and “Bottled water” does too, since it
 * does not start with “water”. The final dot needs one character, which keeps the empty name out.
 */
const GOODS = new RegExp(
  `goods|inventory|stock|supplier|material|ingredient|^(?!.*\\b(${OVERHEADS})\\b)(?!(equipment & tools|power|water|phone|gas|cleaning|security|personal|private)( bills?| use| expenses?)?$).`,
  'i',
)

/**
 * Hints appear in this order, and one name can match several: “Misc” gets those on goods, sales
 * tax, loans and owners. The patterns carry no g flag, so test keeps no position between calls.
 * Each source has to stay unique, because hintFor uses it as the React key.
 */
const HINTS: [categories: RegExp, hint: ReactNode][] = [
  [
    GOODS,
    <>
      <strong>Goods in your inventory</strong>, and what you make them from, such as flour or paper, count as
      a cost when they are sold. Record what you pay for either in a category named “Goods for Resale”, or it
      counts twice, unless their cost price is 0.01. Materials for anything else, such as food for catering or
      cloth for work to order, belong in one named “Materials”, or they never count. Pay off what Accounts
      Payable shows, such as an opening balance or deliveries that a product feed or Shopify counted in, in a
      category of that name instead.
    </>,
  ],
  [
    new RegExp(`misc|\\b(${SALES_TAX})\\b`, 'i'),
    <>
      <strong>Sales tax</strong> that customers paid you is no cost of yours. Record what you pass on in a
      category named “Sales Tax Payable”, or you seem to earn less and still owe it. If you reclaim the tax in
      your own bills, record that part of each there too, as an expense of its own.
    </>,
  ],
  [
    /refund|discount/i,
    <>
      <strong>What you give back to customers</strong> takes the sales tax in it along, which an expense
      leaves owed. Enter it by a journal entry instead: credit Bank or Cash, debit Sales Tax Payable with that
      tax and Discount Given with the rest.
    </>,
  ],
  [
    /salary|wage/i,
    <>
      <strong>Note:</strong> There is no payroll, so record here what you pay your employees.
    </>,
  ],
  [
    /misc|\b(loans?|bank(ing|ed)?|deposits?|takings)\b/i,
    <>
      <strong>What you pay back of a loan</strong> is no cost, only its interest is. Record the first in a
      category named “Loan Repayment”, the interest in another. Money that comes from a loan, or goes from the
      till to the bank, takes a journal entry instead: debit Bank, and credit Long-term Debt or Cash.
    </>,
  ],
  [
    /depreciation/i,
    <>
      <strong>Wear</strong> takes no money, but an expense does: it lowers Cash or Bank. Enter wear by a
      journal entry instead: debit Depreciation Expense, and credit the account that the machine is on, such
      as Equipment. A machine that you entered as an expense is a cost already, and has no wear to enter.
    </>,
  ],
  [
    /misc|salary|wage|\b(owners?|drawings|pay|ourselves|myself)\b|^(personal|private)( use| expenses?)?$/i,
    <>
      <strong>What owners take</strong> for themselves is no cost of the store, unless a company employs them.
      Record it in a category named “Drawings”, or you seem to earn less.
    </>,
  ],
]

/** Where the money is booked as no cost, or twice, the right category. */
export function hintFor(category = '') {
  // Returns before HINTS is consulted, so a name with “contract” in it gets this note alone.
  if (/contract/i.test(category)) {
    return (
      <>
        <strong>Contract Labor:</strong> For contractors, freelancers, and casual workers (not on regular
        payroll)
      </>
    )
  }
  const hints = HINTS.filter(([categories]) => categories.test(category))
  // Gives false, not an empty array, when no pattern matches. React renders nothing for it, and a
  // caller can test it.
  return (
    hints.length > 0 &&
    hints.map(([categories, hint]) => (
      <span key={categories.source} className="block">
        {hint}
      </span>
    ))
  )
}

interface Props {
  value: string
  onValueChange: (id: string) => void
  error?: string
  /** The name being typed for a new category, or null. Meanwhile the dialog has to ignore Escape. */
  newName: string | null
  setNewName: (name: string | null) => void
  /** The edited expense, whose category stays a choice after its deletion. */
  stored?: Pick<Expense, 'category_id' | 'category_name'>
}

/** Chooses an expense's category, or adds one without leaving the form. */
export function CategoryField({ value, onValueChange, error, stored, newName, setNewName }: Props) {
  const query = useQuery(expenseCategoriesQuery(useStoreId()))
  const retry = useRetryKey()
  // The id sent along comes from retry.keyFor, and renew runs in onSuccess alone, so a failed
  // attempt does not renew the key.
  const create = useStoreMutation({
    mutationFn: (storeId, name: string) =>
      createExpenseCategory(storeId, { id: retry.keyFor(name), name, budget: 0 }),
    invalidates: [['expenses', 'categories']],
    errorToast: 'Failed to create expense category. Please try again.',
    // Selects the id that the service returned, before setNewName(null) swaps the input for the
    // select.
    onSuccess: ({ id }) => {
      retry.renew()
      onValueChange(id)
      setNewName(null)
    },
  })

  // An empty string already means that a name is being typed, so the test is against null and not
  // for truthiness.
  if (newName !== null) {
    const name = newName.trim()
    // Enter gets here without the button, whose disabled and busy states do not cover the key. A
    // blank name, and a second press while a request runs, are therefore stopped here.
    const add = () => name && !create.isPending && create.mutate(name)
    const onKeyDown = (event: KeyboardEvent) => {
      // Other keys go on to the input untouched. Without preventDefault, Enter in a text input
      // could submit the form around it.
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      // Neither key is meant for the dialog.
      event.preventDefault()
      if (event.key === 'Enter') add()
      else setNewName(null)
    }
    return (
      <Field label="Category" required error={error}>
        <div className="flex gap-2">
          <Input
            autoFocus
            placeholder="New category name"
            value={newName}
            data-waits-for={name ? 'Add' : undefined}
            onValueChange={setNewName}
            onKeyDown={onKeyDown}
          />
          <Button busy={create.isPending} disabled={!name} onClick={add}>
            Add
          </Button>
          <Button variant="ghost" onClick={() => setNewName(null)}>
            Cancel
          </Button>
        </div>
      </Field>
    )
  }

  // map builds a new array, so the push below leaves the cached query data alone.
  const options = (query.data ?? []).map(({ id, name }) => ({ value: id, label: name }))
  // The list may lack the stored category, because it was deleted or because the list has not
  // loaded yet. Without this entry the select would have no label for the value.
  if (stored?.category_id && !options.some(({ value }) => value === stored.category_id)) {
    options.push({ value: stored.category_id, label: stored.category_name ?? '' })
  }
  // Before the list has loaded, its length is undefined and not 0, so the invitation to add one
  // waits for an answer that is really empty.
  const none = query.data?.length === 0 ? 'No categories yet — add one' : 'Select Category'
  // isLoadingError is true only when the first load failed, so a failed refresh keeps the list and
  // leaves room for the form's own error. The hint follows the option's name, not its id; when no
  // option has the value, hintFor falls back to the empty name and gives none.
  return (
    <Field
      label="Category"
      required
      error={query.isLoadingError ? 'Failed to load expense categories' : error}
      hint={hintFor(options.find((option) => option.value === value)?.label)}
      aside={
        <button
          type="button"
          className="focus-ring tap rounded font-medium text-brand-700 hover:underline"
          onClick={() => setNewName('')}
        >
          New category
        </button>
      }
    >
      <Select
        options={[{ value: '', label: none }, ...options]}
        value={value}
        onValueChange={onValueChange}
      />
    </Field>
  )
}
