import { type ReactNode, useEffect, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { findTopmostOpenDialog } from '@/devices/open-dialogs'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'
import { handToTill } from '@/features/pos/handed-scans'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrentStore } from '@/foundation/store/use-store'
import { describeUnsoldCode } from '@/services/products/barcode-units'
import { getProductsByBarcode } from '@/services/products/product-lookup'
import { useProductChoice } from '@/shared/products/use-product-choice'
import { toast } from '@/ui/toast'
import { hasUnsavedChanges } from '@/ui/use-leave-guard'
import { preloadPage } from '../pages'

const TILL = '/sales/new'

/** A scan on any page of the back office begins a sale with the product. Returns a dialog to render. */
export function useScanToSale(): ReactNode {
  const { pathname } = useLocation()
  const navigate = useNavigate()
  const { storeId } = useCurrentStore()
  const { mayOpen } = usePermissions()
  const { choose, dialog } = useProductChoice()

  // Where the scan's answer finds the user.
  const page = useRef(pathname)
  useEffect(() => {
    page.current = pathname
  }, [pathname])

  async function onScan(code: string) {
    // Input in an open form would be lost, and whoever may not sell is at their own work. While this hook's own question waits,
    // scanning goes on.
    const isBusy = !dialog && findTopmostOpenDialog()
    if (isBusy || hasUnsavedChanges() || !mayOpen(TILL)) return
    // What a customer brings back isn't the next one's.
    if (pathname.endsWith('/returns/new')) return
    // It stays when the next article opens the till: this one isn't in the cart.
    const fail = (title: string, description: string) => toast({ title, description, variant: 'destructive' })
    if (!storeId) return fail('No store selected', 'Please select a store first')
    try {
      const products = await getProductsByBarcode(code, storeId)
      if (products.length === 0) {
        const { title, description } = await describeUnsoldCode(code, storeId)
        return fail(title, description)
      }
      const product = await choose(products)
      if (!product) return
      // On a slow connection the user may have gone on, even to the payment of another sale.
      const hasLeft = () => ![pathname, TILL].includes(page.current)
      if (!hasLeft()) {
        toast({
          title: 'Product found!',
          description: `Navigating to sales... ${product.name}`,
          variant: 'success',
          isPassing: true,
        })
      }
      // Until the till is there, this page listens.
      await preloadPage(TILL)
      if (hasLeft()) {
        return fail(`Not added: ${product.name}`, 'Scan it again to sell it.')
      }
      handToTill({ storeId, product, code })
      navigate(TILL)
    } catch (error) {
      fail('Failed to process barcode', getErrorMessage(error, 'Unknown error'))
    }
  }
  // The till has its own scan listener.
  const isTill = [TILL, `/app${TILL}`, '/sales/checkout'].includes(pathname)
  useBarcodeScanner({ onScan, enabled: !isTill, minLength: 8, maxLength: 13, beepOnScan: true })
  return dialog
}
