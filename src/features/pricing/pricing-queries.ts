/*
 * Defines the React Query options for what the pricing screens load: the choices a rule can be
 * limited to, and the catalogue of products and categories. Both combine several service calls
 * into one result, so a screen sees all of it or an error. Their keys start with the store and
 * "pricing", which lets one invalidation refresh both.
 */
import { queryOptions } from '@tanstack/react-query'
import type { StoreCurrency } from '@/foundation/money/store-currencies'
import { storeCurrencyService } from '@/foundation/money/store-currency-service'
import { PricingService } from '@/services/pricing/pricing-service'
import { getProducts } from '@/services/products/product-service'
import { getCategories } from '@/services/taxonomy/category-service'

/**
 * Flattens the labels of all currencies into one list, each carrying its currency's code. A
 * currency without labels adds nothing.
 */
export const regionOptions = (currencies: readonly StoreCurrency[]) =>
  currencies.flatMap(({ region_labels, currency_code }) =>
    (region_labels ?? []).map((label) => {
      // A label is either a plain string or an object with two names. "Kenya" serves as both
      // names; an object with one name empty uses the other for both.
      const { name, short_name } = typeof label === 'string' ? { name: label, short_name: label } : label
      return {
        name: short_name || name || 'Unknown',
        displayName: name || short_name || 'Unknown',
        currency: currency_code,
      }
    }),
  )

async function getPricingChoices(storeId: string) {
  const [tiers, currencies, base] = await Promise.all([
    PricingService.getCustomerTiers(storeId),
    storeCurrencyService.getStoreCurrencies(storeId),
    storeCurrencyService.getStoreBaseCurrency(storeId),
  ])
  // The stored base currency comes first, then the currency marked as default, then USD for a
  // store that has neither.
  const baseCurrency = base ?? currencies.find((one) => one.is_default)?.currency_code ?? 'USD'
  return { tiers, currencies, baseCurrency, regions: regionOptions(currencies) }
}

export type PricingChoices = Awaited<ReturnType<typeof getPricingChoices>>

/** What rules and previews can be limited to. */
export const pricingChoicesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'pricing', 'choices'],
    queryFn: () => getPricingChoices(storeId),
    staleTime: 0,
  })

export const pricingCatalogueQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'pricing', 'catalogue'],
    staleTime: 0,
    queryFn: async () => {
      const [rows, categories] = await Promise.all([getProducts(storeId), getCategories(storeId)])
      const skus = new Map<string, string>()
      // A product has one row per variant, all with the same id. Variants A1 and B2 give
      // "\nA1\nB2", so the SKUs stay apart in one string.
      for (const { id, sku } of rows) skus.set(id, `${skus.get(id) ?? ''}\n${sku}`)
      // Rules target products, so a product is listed once, by its default variant. Every variant's SKU finds it.
      const listedIds = new Set<string>()
      // `add` returns the set, which is truthy, so the filter remembers an id and keeps its first
      // row in one step. The order of the rows thus decides which variant is listed.
      const products = rows
        .filter(({ id }) => !listedIds.has(id) && listedIds.add(id))
        // Rules apply on the storefront alone, where a product may have a price of its own.
        .map((product) => ({
          ...product,
          skus: skus.get(product.id) ?? '',
          price: product.online_price || product.price,
        }))
      return { products, categories }
    },
  })
