/*
 * Maps the name of the open dialog to its component and wires that component to the page. The
 * dialogs share onClose, which asks the page for null, and those that write products report
 * through onChanged so that the page can reload. The AI tools menu is a stop on the way: its
 * choice replaces it with another dialog. Export and enhancer work on the whole catalogue, the
 * picture tools on the filtered products.
 */
import type { InventoryItem } from '@/services/products/product-records'
import type { Category } from '@/services/taxonomy/category-service'
import { AiMediaModal } from '@/shared/ai-media/ai-media-modal'
import { toast } from '@/ui/toast'
import { AddProductChooser } from './add-product-chooser'
import { AiCatalogEnhancerModal } from './assist/ai-catalog-enhancer-modal'
import { AiToolsMenu, countPictures, mediaCandidates } from './assist/ai-tools-menu'
import { InventoryExportModal } from './export/inventory-export-modal'
import { FixOnlinePricingModal } from './fix-online-pricing-modal'
import { InventoryImportModal } from './import/inventory-import-modal'
import type { useProductEditors } from './use-product-editors'

export type InventoryDialog =
  'choice' | 'import' | 'export' | 'ai-tools' | 'enhancer' | 'cleanup' | 'generate-missing' | 'pricing'

/** Dialogs that need the whole catalogue to be loaded. */
export const NEED_CATALOGUE: ReadonlySet<InventoryDialog> = new Set(['export', 'ai-tools', 'enhancer'])

export interface InventoryDialogsProps {
  open: InventoryDialog
  /**
   * Null closes the current dialog; a name replaces it.
   */
  onOpen: (dialog: InventoryDialog | null) => void
  storeId: string
  /** The whole catalogue, unfiltered. */
  items: readonly InventoryItem[]
  /** The filtered products of all pages. */
  visible: readonly InventoryItem[]
  categories: readonly Category[]
  editors: Pick<
    ReturnType<typeof useProductEditors>,
    'addSimple' | 'addWithVariants' | 'editItem' | 'editVariants'
  >
  /** Products were written. */
  onChanged: () => void
}

/** The catalogue's dialogs other than the editors, one at a time. */
export function InventoryDialogs(props: InventoryDialogsProps) {
  const { open, onOpen, storeId, items, categories, editors, onChanged } = props
  const onClose = () => onOpen(null)
  switch (open) {
    case 'choice':
      return (
        <AddProductChooser
          onClose={onClose}
          onSimple={editors.addSimple}
          onWithVariants={editors.addWithVariants}
        />
      )
    case 'import':
      return (
        <InventoryImportModal
          isOpen
          {...{ storeId, categories, onClose }}
          onImportComplete={(count) => {
            // An import of nothing shows no toast, but onChanged below runs whatever the count is.
            if (count > 0) {
              toast({ title: 'Import Successful', description: `${count} products imported successfully` })
            }
            onChanged()
          }}
        />
      )
    case 'export':
      return <InventoryExportModal {...{ storeId, categories, onClose }} products={items} />
    case 'ai-tools': {
      // Counted over the whole catalogue, although the picture tools opened from this menu take
      // their candidates from the filtered products.
      const { withPicture, without } = countPictures(items)
      return (
        <AiToolsMenu
          missingImageCount={without}
          hasImagedProducts={withPicture > 0}
          onClose={onClose}
          onPick={(tool) => onOpen(tool === 'enhance' ? 'enhancer' : tool)}
        />
      )
    }
    case 'enhancer':
      return (
        <AiCatalogEnhancerModal
          isOpen
          {...{ storeId, categories, onClose }}
          products={items}
          onComplete={onChanged}
          onEditProduct={(productId) => {
            // Items are variants, so several can share a product id; the first one stands for the
            // product. If none matches, the enhancer stays open. Closing has to come before
            // editItem, because the page's onOpen also calls editors.cancelOpening, which would
            // otherwise follow the request for the editor.
            const item = items.find(({ product_id }) => product_id === productId)
            if (!item) return
            onClose()
            editors.editItem(item)
          }}
        />
      )
    // Both tools use one modal: cleanup edits existing pictures, the other generates new ones. The
    // same comparison picks the title, the mode and the candidates, so the three have to stay in
    // step.
    case 'cleanup':
    case 'generate-missing':
      return (
        <AiMediaModal
          {...{ storeId, onClose }}
          title={open === 'cleanup' ? 'Clean up product backgrounds' : 'Generate missing product images'}
          bulkMode={open === 'cleanup' ? 'edit' : 'generate'}
          target={{ bulk_product_ids: [] }}
          bulkCandidates={mediaCandidates(props.visible, open === 'cleanup')}
          onApproved={onChanged}
        />
      )
    // The editor is asked for by ids alone, without a lookup in the items, and this dialog isn't
    // closed here first.
    case 'pricing':
      return (
        <FixOnlinePricingModal
          {...{ storeId, onClose }}
          onComplete={onChanged}
          onEditVariants={(product_id) => editors.editVariants({ product_id, store_id: storeId })}
        />
      )
  }
}
