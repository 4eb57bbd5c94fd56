import { useMemo, useState } from 'react'
import type { StoreCustomer } from '@/services/customers-service'
import { Field } from '@/ui/field'
import { matchesSearch } from '@/ui/matches-search'
import { SearchableSelect } from '@/ui/searchable-select'
import { WALK_IN } from './use-checkout'

const WALK_IN_OPTION = { value: WALK_IN, label: 'Walk-in Customer' }

interface CheckoutCustomerPickerProps {
  customers: readonly StoreCustomer[]
  selected: string
  onChange: (customerId: string) => void
  disabled: boolean
}

export function CheckoutCustomerPicker({
  customers,
  selected,
  onChange,
  disabled,
}: CheckoutCustomerPickerProps) {
  const [search, setSearch] = useState('')
  const found = useMemo(
    () => customers.filter(({ name, email, phone }) => matchesSearch([name, email, phone], search)),
    [customers, search],
  )
  const options = useMemo(
    () => [
      WALK_IN_OPTION,
      ...found.map(({ id, name, email }) => ({ value: id, label: email ? `${name} (${email})` : name })),
    ],
    [found],
  )
  return (
    <Field
      label="Customer"
      aside={search && `${found.length} customer${found.length === 1 ? '' : 's'} found`}
    >
      <SearchableSelect
        options={options}
        value={selected}
        onChange={(id) => {
          setSearch('')
          onChange(id)
        }}
        onSearch={setSearch}
        searchPlaceholder="Search by name, email, or phone..."
        disabled={disabled}
        size="lg"
      />
    </Field>
  )
}
