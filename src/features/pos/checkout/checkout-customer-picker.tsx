import { useMemo, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import type { StoreCustomer } from '@/services/customers/customers-service'
import { matchesPhone } from '@/services/customers/matches-phone'
import { Field } from '@/ui/field'
import { likeliestFirst } from '@/ui/find-options'
import { matchesSearch } from '@/ui/matches-search'
import { SearchableSelect } from '@/ui/searchable-select'
import { WALK_IN } from './use-checkout'

const WALK_IN_OPTION = { value: WALK_IN, label: 'Walk-in Customer' }

const findCustomers = (customers: readonly StoreCustomer[], search: string) =>
  customers.filter(
    ({ name, email, phone }) => matchesSearch([name, email, phone], search) || matchesPhone(phone, search),
  )

const toOption = ({ id, name, email }: StoreCustomer) => ({
  value: id,
  label: email ? `${name} (${email})` : name,
})

interface CheckoutCustomerPickerProps {
  customers: readonly StoreCustomer[]
  selected: string
  onChange: (customerId: string) => void
  /** The search names nobody: a colleague may just have added them. */
  onMissing: () => void
  /** Where the cashier goes on. */
  findNext: () => HTMLElement | null
  disabled: boolean
}

export function CheckoutCustomerPicker({
  customers,
  selected,
  onChange,
  onMissing,
  findNext,
  disabled,
}: CheckoutCustomerPickerProps) {
  const [search, setSearch] = useState('')
  const matchingCustomers = useMemo(() => findCustomers(customers, search), [customers, search])
  const options = useMemo(() => {
    if (!search.trim()) return [WALK_IN_OPTION, ...matchingCustomers.map(toOption)]
    // Enter takes the first, and the box still has to name who is chosen.
    const chosenCustomers = customers.filter((one) => one.id === selected && !matchingCustomers.includes(one))
    return [
      ...likeliestFirst(matchingCustomers.map(toOption), search),
      WALK_IN_OPTION,
      ...chosenCustomers.map(toOption),
    ]
  }, [customers, matchingCustomers, search, selected])
  function searchFor(text: string) {
    // Once a search, not with every letter that follows. A name that is typed anew may have been added meanwhile.
    const wasMissing = search.trim() !== '' && matchingCustomers.length === 0 && text.startsWith(search)
    if (!wasMissing && text.trim() && !findCustomers(customers, text).length) onMissing()
    setSearch(text)
  }
  return (
    <Field label="Customer" aside={search && `${formatCount(matchingCustomers.length, 'customer')} found`}>
      <SearchableSelect
        options={options}
        // Until the customers have loaded, there is no name to show.
        value={selected === WALK_IN || customers.some(({ id }) => id === selected) ? selected : null}
        onChange={onChange}
        onSearch={searchFor}
        searchPlaceholder="Search by name, email, or phone..."
        leavesScans
        findNext={findNext}
        disabled={disabled}
        size="lg"
      />
    </Field>
  )
}
