import { type QueryClient, queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import {
  addUnitBarcode,
  type BarcodeUnit,
  getVariantBarcodes,
  removeUnitBarcode,
} from '@/services/products/barcode-units'
import { isMakersCode } from '@/services/products/makers-code'
import { toast, toastError } from '@/ui/toast'
import { markListsOutdated } from '../outdated-lists'

/** A unit with its own code, stored or still in the form. */
export type ListedUnit = Pick<BarcodeUnit, 'id' | 'barcode' | 'status'>

/** Whoever scans the manufacturer's code of each piece would end with a stock of one. */
const SHARED_CODE_ADVICE =
  'If all pieces have this same code, choose Quantity-based above and enter how many there are.'

/** The maker's code that was scanned among serial numbers, which are unlike it. */
function strayCodeAmong(codes: readonly string[]): string | undefined {
  const stray = codes.find(isMakersCode)
  const isAlone = stray && codes.filter(({ length }) => length === stray.length).length === 1
  return isAlone && codes.length > 1 ? stray : undefined
}

const unitsQuery = (storeId: string | null, variantId: string | undefined) =>
  queryOptions({
    queryKey: [storeId, 'variant-units', variantId],
    queryFn: () => getVariantBarcodes(variantId ?? '', storeId ?? ''),
    staleTime: 0,
    // Not cached between editors: units may have been sold since.
    gcTime: 0,
  })

const countAvailable = (units: readonly ListedUnit[]) =>
  units.filter(({ status }) => status === 'available').length

/** The number of available units of a saved variant; null until they have loaded. */
export function knownUnitCount(
  client: QueryClient,
  storeId: string | null,
  variantId: string,
): number | null {
  const units = client.getQueryData(unitsQuery(storeId, variantId).queryKey)
  return units ? countAvailable(units) : null
}

/** `knownUnitCount` as a hook, which re-renders when it changes. */
export function useKnownUnitCount(storeId: string | null, variantId: string | undefined): number | null {
  const { data } = useQuery({ ...unitsQuery(storeId, variantId), enabled: false })
  return data ? countAvailable(data) : null
}

interface UnitsOwner {
  storeId: string | null
  /** The saved variant, whose units are stored and removed at once. */
  variantId: string | undefined
  /** The codes in the form, for a variant that isn't saved yet. */
  codes: readonly string[]
  onCodesChange: (change: (codes: readonly string[]) => string[]) => void
  describeDuplicate: (code: string) => string
}

/** Receives and removes the units of one variant. */
export function useUnits({ storeId, variantId, codes, onCodesChange, describeDuplicate }: UnitsOwner) {
  const queryClient = useQueryClient()
  const query = unitsQuery(storeId, variantId)
  const { queryKey } = query
  const savedVariant = storeId && variantId ? { storeId, variantId } : null
  const { data, isLoading, isError, refetch } = useQuery({ ...query, enabled: savedVariant !== null })
  const units: readonly ListedUnit[] = savedVariant
    ? (data ?? [])
    : codes.map((barcode) => ({ id: `temp-${barcode}`, barcode, status: 'available' }))

  async function patch(change: (units: BarcodeUnit[]) => BarcodeUnit[]) {
    await queryClient.cancelQueries({ queryKey })
    // While the list is still loading, the new unit alone must not replace it.
    if (!queryClient.setQueryData(queryKey, (now) => now && change(now))) await refetch()
  }

  async function addScannedUnit(text: string): Promise<void> {
    const typed = text.trim()
    if (!typed) return toastError('Error', 'Please enter a barcode')
    // Scanners read capitals where phones type small letters. Older units may differ in that alone.
    const duplicate =
      units.find(({ barcode }) => barcode === typed) ??
      units.find(({ barcode }) => barcode.toLowerCase() === typed.toLowerCase())
    const code = duplicate?.barcode ?? typed
    // The backend knows whether a sold one may come in again.
    if (duplicate && duplicate.status !== 'sold')
      return toastError('Duplicate Barcode', `${describeDuplicate(code)}. ${SHARED_CODE_ADVICE}`)
    const stray = strayCodeAmong([...units.map(({ barcode }) => barcode), code])
    const question = (stray === code || units.length === 1) &&
      stray && {
        title: `Is ${stray} a serial number?`,
        description:
          'It looks like the code that all pieces have. If so, remove it from the list: it counts as one more.',
        variant: 'warning' as const,
      }
    if (!savedVariant) {
      if (question) toast(question)
      return onCodesChange((now) => (now.includes(code) ? [...now] : [...now, code]))
    }
    let refusal: unknown
    const unit = await addUnitBarcode(code, savedVariant.variantId, savedVariant.storeId).catch(
      async (error) => {
        refusal = error
        // It is stored all the same if only the answer was lost, now or when the code was scanned before. `refetch` would wait
        // for a server that is out of reach, and whoever scans would hear nothing.
        const storedUnits = await getVariantBarcodes(savedVariant.variantId, savedVariant.storeId).catch(
          () => [],
        )
        return storedUnits.find(({ barcode, status }) => barcode === code && status === 'available')
      },
    )
    if (!unit) return toastError(`Could not add ${code}`, getErrorMessage(refusal, 'Failed to add barcode'))
    await patch((now) => [...now.filter(({ barcode }) => barcode !== unit.barcode), unit])
    markListsOutdated(queryClient, savedVariant.storeId)
    toast(question || { title: 'Success', description: 'Barcode added successfully' })
  }

  async function removeScannedUnit(unit: ListedUnit): Promise<void> {
    if (unit.status !== 'available') {
      return toastError('Cannot Remove', `Barcode is ${unit.status} and cannot be removed`)
    }
    if (!savedVariant) return onCodesChange((now) => now.filter((code) => code !== unit.barcode))
    try {
      await removeUnitBarcode(unit.id, savedVariant.storeId)
      markListsOutdated(queryClient, savedVariant.storeId)
      // The backend keeps a unit that was sold in the meantime.
      const { data: remainingUnits } = await refetch()
      const remainingUnit = remainingUnits?.find(({ id }) => id === unit.id)
      if (remainingUnit)
        return toastError('Cannot Remove', `Barcode is ${remainingUnit.status} and cannot be removed`)
      toast({ title: 'Success', description: 'Barcode removed successfully' })
    } catch (error) {
      toastError('Error', getErrorMessage(error, 'Failed to remove barcode'))
    }
  }

  return { units, isLoading, isError, refetch, addScannedUnit, removeScannedUnit }
}
