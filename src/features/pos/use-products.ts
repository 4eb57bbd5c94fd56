import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { isServerSilent } from '@/foundation/runtime/server-silence'
import { watchClock } from '@/foundation/runtime/watch-clock'
import { useCurrentStore } from '@/foundation/store/use-store'
import { getStockLevels } from '@/services/products/product-lookup'
import { type TillProduct, tillProductsQuery, wholeCatalogueKey } from '@/services/products/till-products'
import { indexOf } from './product-index'

const NONE: TillProduct[] = []

/** The till knows an earlier figure, and a customer waits. */
const STOCK_TIMEOUT_MS = 5000

const READ_AGAIN_AFTER_MS = 30_000

/** Another page may have read or changed the catalogue since the till was last open. */
function takeNewerRows(client: QueryClient, storeId: string | null): void {
  const { queryKey } = tillProductsQuery(storeId)
  const wholeCatalogue = client.getQueryState<TillProduct[]>(wholeCatalogueKey(storeId))
  if (
    !wholeCatalogue?.data ||
    wholeCatalogue.dataUpdatedAt <= (client.getQueryState(queryKey)?.dataUpdatedAt ?? 0)
  )
    return
  client.setQueryData(queryKey, wholeCatalogue.data, {
    updatedAt: wholeCatalogue.isInvalidated ? 0 : wholeCatalogue.dataUpdatedAt,
  })
}

export function useProducts() {
  const client = useQueryClient()
  const { storeId } = useCurrentStore()
  useState(() => takeNewerRows(client, storeId))
  const catalogue = useQuery(tillProductsQuery(storeId))
  return { catalogue, products: catalogue.data ?? NONE }
}

/** Reads the catalogue again for a search that finds nothing: a colleague may just have added the product. */
export function useMissingProducts(missingSearch: string): void {
  const client = useQueryClient()
  const { storeId } = useCurrentStore()
  useEffect(() => {
    const { queryKey } = tillProductsQuery(storeId)
    const state = client.getQueryState(queryKey)
    if (!missingSearch || !state?.data) return
    const lastRead = Math.max(state.dataUpdatedAt, state.errorUpdatedAt)
    const timer = setTimeout(
      () => void client.refetchQueries({ queryKey, exact: true }, { cancelRefetch: false }),
      lastRead + READ_AGAIN_AFTER_MS - Date.now(),
    )
    return () => clearTimeout(timer)
  }, [missingSearch, client, storeId])
}

type Units = { variant_id: string; quantity: number }

/** Updates the cached stock and prices without refetching the catalogue. */
export function useCatalogueChanges() {
  const client = useQueryClient()
  const { storeId } = useCurrentStore()
  const { queryKey } = tillProductsQuery(storeId)

  function setColumn(name: 'stock' | 'price', values: ReadonlyMap<string, number>) {
    for (const key of [queryKey, wholeCatalogueKey(storeId)]) {
      client.setQueryData<TillProduct[]>(
        key,
        (products = []) => {
          const rows = products.map((row) => {
            const value = values.get(row.variant_id) ?? row[name]
            return value === row[name] ? row : { ...row, [name]: value }
          })
          // A new list is indexed and sorted anew, which would hold up the scanner for nothing.
          return rows.some((row, at) => row !== products[at]) ? rows : undefined
        },
        // Keeps the cache's age: on a busy till it would otherwise never be refetched.
        { updatedAt: client.getQueryState(key)?.dataUpdatedAt },
      )
    }
  }

  return {
    takeSold(soldUnits: readonly Units[]): void {
      const { byVariant } = indexOf(client.getQueryData(queryKey) ?? NONE)
      const stock = new Map<string, number>()
      for (const { variant_id: id, quantity } of soldUnits) {
        stock.set(id, Math.max(0, (stock.get(id) ?? byVariant.get(id)?.stock ?? 0) - quantity))
      }
      setColumn('stock', stock)
    },

    /** Refetches only these variants; a failure leaves them unchanged, and returns null. */
    async readStock(
      variants: readonly Pick<Units, 'variant_id'>[],
    ): Promise<ReadonlyMap<string, number> | null> {
      const ids = variants.map(({ variant_id }) => variant_id)
      if (!storeId) return null
      const signal = AbortSignal.timeout(STOCK_TIMEOUT_MS)
      const stock = await getStockLevels(ids, storeId, signal).catch(() => null)
      if (stock) setColumn('stock', stock)
      return stock
    },

    /** The checkout has found other prices than the till shows. */
    takePrices(newPrices: Record<string, number>): void {
      const prices = new Map(Object.entries(newPrices))
      if (prices.size > 0) setColumn('price', prices)
    },
  }
}

/** Keeps reading the stock of these: the buttons that would add them are disabled until more has come in. */
export function useSoldOut(rows: readonly TillProduct[]): void {
  const { readStock } = useCatalogueChanges()
  const readAgain = useEffectEvent(() => void (isServerSilent() || readStock(rows)))
  const ids = rows.map(({ variant_id }) => variant_id).join()
  useEffect(() => {
    if (!ids) return
    readAgain()
    return watchClock(readAgain)
  }, [ids])
}
