import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import type { InventoryDialog } from './inventory-dialogs'

/** The open dialog. Other pages and notifications can request one in the URL. */
export function useInventoryDialog(canManage: boolean) {
  const [params, setParams] = useSearchParams()
  const [dialog, setDialog] = useState<InventoryDialog | null>(null)
  const asksForNew = canManage && params.get('new') === 'product'
  const asksForPricing = canManage && params.get('fix') === 'pricing'

  useEffect(() => {
    if (asksForPricing) setDialog('pricing')
  }, [asksForPricing])
  useEffect(() => {
    if (!asksForNew) return
    setDialog('choice')
    // Consumed once, so that a reload doesn't reopen it.
    setParams(
      (now) => {
        now.delete('new')
        return now
      },
      { replace: true },
    )
  }, [asksForNew, setParams])

  return { dialog, setDialog, asksForPricing }
}
