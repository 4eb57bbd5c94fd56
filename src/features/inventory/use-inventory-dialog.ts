import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import type { InventoryDialog } from './inventory-dialogs'

/** The open dialog. Other pages and notifications ask for one in the address. */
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
    // Once is enough: the page can be loaded again without it.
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
