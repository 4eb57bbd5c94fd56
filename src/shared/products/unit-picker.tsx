import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { unitCodesQuery } from '@/services/products/barcode-units'
import { SearchableSelect } from '@/ui/searchable-select'

interface UnitPickerProps {
  variantId: string
  values?: readonly string[]
  onValuesChange: (codes: string[]) => void
  className?: string
  'aria-label'?: string
}

/** Which units a customer gets. Without it, others than the customer's would leave the stock. */
export function UnitPicker({ variantId, ...select }: UnitPickerProps) {
  const units = useQuery(unitCodesQuery(useStoreId(), variantId))
  return (
    <SearchableSelect
      {...select}
      multiple
      placeholder="Which unit?"
      searchPlaceholder="Scan or search…"
      emptyText={
        units.isError
          ? 'Could not load the units.'
          : 'None in stock with this code. If a stock take removed it, scan it in again first.'
      }
      options={(units.data ?? []).map((code) => ({ value: code, label: code }))}
      loading={units.isFetching}
    />
  )
}
