import { useStoreQuery } from '@/foundation/store/use-store-query'
import { checkBarcodeAvailability } from '@/services/products/barcode-units'
import { useDebouncedValue } from '@/ui/use-debounced-value'

/** The variant whose unit has the searched code of its own, such as an IMEI. The catalogue lists none of these. */
export function useSearchedUnit(search: string, isMissing: boolean): string | null {
  const typedCode = search.trim()
  const code = useDebouncedValue(typedCode)
  const unit = useStoreQuery(
    ['products', 'unit', code],
    async (storeId) => {
      const { available, item } = await checkBarcodeAvailability(code, storeId)
      return available && item ? item.variant_id : null
    },
    { staleTime: 0, enabled: isMissing && code !== '' && code === typedCode },
  )
  return isMissing && code === typedCode ? (unit.data ?? null) : null
}
