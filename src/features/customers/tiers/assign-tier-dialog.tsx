/*
 * Lets the user pick a tier and tick any number of customers, then sends both in one write. The
 * form holds the selection as an array of ids; the set, the button's text and the row order are
 * derived from it on each render. Search and paging only change what is shown, so customers ticked
 * earlier stay selected when a new search hides them.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { SelectField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge } from '@/ui/badge'
import { Checkbox } from '@/ui/checkbox'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { assignTier, type CustomerTier, tierCustomersQuery } from './tiers-service'

/**
 * An empty tier and an empty selection both pass here; the disabled submit button is what holds
 * them back.
 */
const schema = z.object({ tier: z.string(), customerIds: z.array(z.string()) })

export function AssignTierDialog({ tiers, onClose }: { tiers: CustomerTier[]; onClose: () => void }) {
  const query = useQuery(tierCustomersQuery(useStoreId()))
  const list = useListState({ filters: { search: '' }, pageSize: 50 })
  // The invalidated key is the start of both the tier list's and the member list's key, so counts
  // and members are both refetched.
  const assign = useStoreMutation({
    mutationFn: assignTier,
    invalidates: [['customers', 'tiers']],
    // The count is the one `assignTier` resolves to, not the number of boxes ticked.
    successToast: (count, { tier }) => ({
      title: 'Success',
      description: `${formatCount(count, 'customer')} assigned to ${tier}`,
      variant: 'success',
    }),
    errorToast: { title: 'Error', description: 'Failed to assign tier' },
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: { tier: '', customerIds: [] },
    onSubmit: assign.mutateAsync,
  })
  const { tier, customerIds } = form.watch()
  const selected = new Set(customerIds)

  // `filter` makes a new array, so the sort leaves the cached one alone. A ticked `a` against an
  // unticked `b` gives 0 - 1 = -1 and goes first; ties keep the query's order by name.
  const shownCustomers = (query.data ?? [])
    .filter(({ name, email }) => matchesSearch([name, email], list.filters.search))
    .sort((a, b) => Number(selected.has(b.id)) - Number(selected.has(a.id)))
  // Serves both a single row and "Select all". It starts from the whole selection, so with 5
  // ticked and 2 of them shown, clearing the shown ones leaves 3.
  const select = (customers: { id: string }[], isOn: boolean) => {
    const next = new Set(selected)
    for (const { id } of customers) next[isOn ? 'add' : 'delete'](id)
    // `setValue` doesn't mark the form as changed unless told to.
    form.setValue('customerIds', [...next], { shouldDirty: true })
  }

  // "Select all" covers each match on all pages: with 120 matches it ticks 120, though a page
  // shows 50. The length test keeps it unticked when nothing matches, where `every` would be true.
  // Enter is cancelled in the search field because it would submit the form around it.
  return (
    <FormDialog
      form={form}
      title="Assign customers to a tier"
      submitLabel={`Assign ${selected.size ? formatCount(selected.size, 'customer') : 'customers'}${tier && ` to ${tier}`}`}
      submitDisabled={!tier || selected.size === 0}
      onClose={onClose}
    >
      <SelectField
        form={form}
        name="tier"
        label="Tier"
        placeholder="Select a tier…"
        hint="Inactive customers keep their tier’s prices online. To end these, assign another tier."
        options={tiers.map(({ name }) => ({ value: name, label: name }))}
      />
      <div ref={list.topRef}>
        <SearchField
          label="Search customers"
          placeholder="Search customers by name or email…"
          className="sm:w-full sm:max-w-none"
          value={list.filters.search}
          onValueChange={(search) => list.setFilters({ search })}
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      </div>
      <div className="flex items-center justify-between text-sm">
        <Checkbox
          label={list.filters.search.trim() ? 'Select all shown' : 'Select all'}
          checked={shownCustomers.length > 0 && shownCustomers.every(({ id }) => selected.has(id))}
          onCheckedChange={(isOn) => select(shownCustomers, isOn)}
        />
        <span className="text-ink-soft">{selected.size} selected</span>
      </div>
      <QueryState
        query={query}
        isEmpty={shownCustomers.length === 0}
        empty={<EmptyState title="No customers match." />}
      >
        {() => (
          <div>
            <ul className="divide-y divide-line-soft border-line-soft border-t">
              {list.pageOf(shownCustomers).map((customer) => (
                <li key={customer.id} className="flex items-center justify-between gap-3 py-2">
                  <Checkbox
                    label={customer.name}
                    hint={customer.email}
                    className="wrap-anywhere min-w-0"
                    checked={selected.has(customer.id)}
                    onCheckedChange={(isOn) => select([customer], isOn)}
                  />
                  {customer.tier && <Badge className="max-w-2/5 shrink-0">{customer.tier}</Badge>}
                </li>
              ))}
            </ul>
            <PaginationFooter label="customers" {...list.pagination(shownCustomers.length)} />
          </div>
        )}
      </QueryState>
    </FormDialog>
  )
}
