import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { containing } from '@/foundation/backend/search-filter'
import { getProductsByBarcode } from '@/services/products/product-lookup'
import type { TillProduct } from '@/services/products/till-products'
import { indexOf } from './product-index'

/** Fewer characters match too many codes. */
export const LOOKUP_MIN_LENGTH = 5

/** The codes of units in stock that contain the text. A failure counts as none. */
async function findUnits(storeId: string, text: string) {
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('barcode_inventory')
    .select('barcode, variant_id')
    .eq('store_id', storeId)
    .eq('status', 'available')
    .ilike('barcode', containing(text))
    .limit(DEFAULT_QUERY_CAP)
  return data ?? []
}

const rank = (code: string, text: string) => (code === text ? 0 : code.endsWith(text) ? 1 : 2)

/**
 * Units in stock whose barcode contains the text in capitals or not, the best match first; each row has the barcode that
 * matched.
 */
export async function findByPartOfCode(
  products: readonly TillProduct[],
  storeId: string,
  text: string,
): Promise<TillProduct[]> {
  const { byVariant } = indexOf(products)
  // Frame and serial numbers have letters, which phones type small.
  const wanted = text.toLowerCase()
  const codeOf = ({ barcode }: TillProduct) => (barcode ?? '').toLowerCase()
  const units = (await findUnits(storeId, text)).flatMap(({ barcode, variant_id }) => {
    const row = byVariant.get(variant_id)
    return row ? [{ ...row, barcode }] : []
  })
  return [...products, ...units]
    .filter((row) => codeOf(row).includes(wanted) && row.stock > 0)
    .sort((a, b) => {
      const [one, other] = [codeOf(a), codeOf(b)]
      return rank(one, wanted) - rank(other, wanted) || one.localeCompare(other)
    })
}

/** The one product of a whole code, where it is in stock; a failure counts as none. */
export async function findByWholeCode(storeId: string, code: string): Promise<TillProduct | null> {
  if (code.length < 8 || code.length > 13) return null
  const [row, ...otherItems] = await getProductsByBarcode(code, storeId).catch(() => [])
  return row && otherItems.length === 0 && row.stock > 0 ? row : null
}

/** What has this very code, but for capitals: lists are typed in small letters, and labels printed in capitals. */
export async function findInOtherLetters(
  products: readonly TillProduct[],
  storeId: string,
  code: string,
): Promise<TillProduct | undefined> {
  if (!/[a-z]/i.test(code)) return undefined
  const matches = await findByPartOfCode(products, storeId, code)
  return matches.find(({ barcode }) => barcode?.toLowerCase() === code.toLowerCase())
}
