import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { NormalizedBackendError } from '@/foundation/backend/backend-errors'
import type { Json } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import type {
  ProductPayload,
  ProductWriteResult,
  VariantChanges,
  VariantFields,
  WrittenProduct,
} from '@/services/products/product-records'
import { productPayload, variantPayload } from '@/services/products/product-service'
import type { SalePeriod } from '@/services/products/sale-period'

/** One row of a bulk write: a new product, or changes to an existing one. */
export interface ProductRow {
  product: ProductPayload
  variants: (VariantFields | VariantChanges)[]
  /** Rows of one group without a product's id make one product, the first with its fields and all with their variants. */
  group?: string
  customFields?: { name: string; value: Json }[]
  /** The addresses of further pictures for the product's gallery; those that it has are left out. */
  pictures?: string[]
  /** When the product's sale price counts, in milliseconds since 1970. */
  salePeriod?: Omit<SalePeriod, 'price'>
}

export type ProductRowAnswer =
  (WrittenProduct & { refusedFields: string[]; error?: undefined }) | { error: NormalizedBackendError }

export function readRowAnswer(
  answer:
    | (ProductWriteResult & { refused_fields?: string[]; error?: undefined })
    | { error: NormalizedBackendError },
): ProductRowAnswer {
  if (answer.error) return answer
  return {
    productId: answer.product_id,
    variantIds: answer.variant_ids,
    refusedFields: answer.refused_fields ?? [],
  }
}

// The embedded database ends what takes a new store longer than 800 ms, and serves nobody else meanwhile.
const NEW_ROWS_AT_ONCE = 50
/** A change takes as long as this many new variants, which an import writes together. */
const CHANGE = 2
const OBJECTS_AT_ONCE = 250
const CHARACTERS_AT_ONCE = 250_000

/** The next items whose rows fit into one request: fewer where products have many variants or long texts. */
export function nextProductRows<Item>(
  items: readonly Item[],
  start: number,
  rowOf: (item: Item) => ProductRow,
): Item[] {
  const batch = items.slice(start, start + NEW_ROWS_AT_ONCE)
  let size = 0
  let objects = 0
  let characters = 0
  const tooMany = batch.findIndex((item, at) => {
    const row = rowOf(item)
    const json = JSON.stringify(row)
    size += row.variants.length > 0 && row.variants.every((variant) => !('id' in variant)) ? 1 : CHANGE
    objects += json.split('{').length
    characters += json.length
    return at > 0 && (size > NEW_ROWS_AT_ONCE || objects > OBJECTS_AT_ONCE || characters > CHARACTERS_AT_ONCE)
  })
  return tooMany < 0 ? batch : batch.slice(0, tooMany)
}

/**
 * Writes rows in their order, each whole or not at all; one that is refused doesn't stop the others. Throws when the
 * request itself fails. The caller refreshes the catalogue once all rows are through. An import emits no store events.
 */
export async function writeProductRows(
  rows: readonly ProductRow[],
  storeId: string,
  saveKey?: string,
  { isImport = false } = {},
): Promise<ProductRowAnswer[]> {
  await setStoreContext(storeId)
  const payload = await Promise.all(
    rows.map(async ({ product, variants, group, customFields = [], pictures, salePeriod }) => ({
      product: await productPayload(product),
      variants: variants.map(variantPayload),
      group,
      custom_fields: customFields.map(({ name, value }) => ({
        field_name: name,
        ...(typeof value === 'string' ? { value } : { value_json: value }),
      })),
      pictures,
      sale_period: salePeriod && { ...salePeriod },
    })),
  )
  const answers = unwrap(
    await backendClient.rpc('write_product_rows', {
      p_store_id: storeId,
      p_rows: payload,
      p_save_key: saveKey,
      p_is_import: isImport,
    }),
    'Error in write_product_rows:',
  )
  return answers.map(readRowAnswer)
}
