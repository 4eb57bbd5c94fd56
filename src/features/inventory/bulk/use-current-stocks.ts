import { type Dispatch, useEffect } from 'react'
import { flushSync } from 'react-dom'
import { getStockLevels } from '@/services/products/product-lookup'
import type { BulkAction } from './bulk-state'

const LOOK_AGAIN_MS = 5000

/** On the input of each stock that can be typed: the variant's id. */
export const STOCK_OF = 'data-stock-of'

const isSelected = ({ selectionStart, selectionEnd, value }: HTMLInputElement) =>
  selectionStart === 0 && selectionEnd === value.length

/** Reads the stocks in view again and again: somebody who finds as many as the grid shows types nothing. */
export function useCurrentStocks(
  scroller: HTMLElement | null,
  storeId: string,
  isPaused: boolean,
  dispatch: Dispatch<BulkAction>,
): void {
  useEffect(() => {
    if (!scroller || isPaused) return
    let isOver = false
    async function refreshStocks() {
      const fields = scroller?.querySelectorAll(`[${STOCK_OF}]`) ?? []
      const ids = Array.from(fields, (field) => field.getAttribute(STOCK_OF) ?? '')
      if (document.hidden || ids.length === 0) return
      const stocks = await getStockLevels(ids, storeId).catch(() => null)
      if (!stocks || isOver) return
      const field = document.activeElement
      const focused = field instanceof HTMLInputElement ? field : null
      const wasSelected = focused !== null && isSelected(focused)
      // Another number under the cursor would mix with what is being typed.
      if (focused && !wasSelected) stocks.delete(focused.getAttribute(STOCK_OF) ?? '')
      flushSync(() => dispatch({ type: 'restocked', stocks }))
      if (wasSelected) focused.select()
    }
    const timer = setInterval(refreshStocks, LOOK_AGAIN_MS)
    return () => {
      isOver = true
      clearInterval(timer)
    }
  }, [scroller, storeId, isPaused, dispatch])
}
