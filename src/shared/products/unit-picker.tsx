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
export function UnitPicker({ variantId, values = [], onValuesChange, ...select }: UnitPickerProps) {
  const units = useQuery(unitCodesQuery(useStoreId(), variantId))
  /** Sold since they were chosen. They stay in view until others take their place. */
  const goneUnits = values.filter((code) => units.data?.includes(code) === false)
  return (
    <SearchableSelect
      {...select}
      multiple
      values={values}
      onValuesChange={(codes) => onValuesChange(codes.filter((code) => !goneUnits.includes(code)))}
      placeholder="Which unit?"
      searchPlaceholder="Scan or search…"
      emptyText={
        units.isError
          ? 'Could not load the units.'
          : 'None in stock with this code. If a stock take removed it, scan it in again first.'
      }
      options={[
        ...goneUnits.map((code) => ({ value: code, label: `${code} (not in stock)` })),
        ...(units.data ?? []).map((code) => ({ value: code, label: code })),
      ]}
      loading={units.isFetching}
    />
  )
}
