/*
 * Draws one line of a delivery price list, with its name, badge, facts and the buttons to edit or
 * delete it. The row asks for confirmation itself, so the parent's `onDelete` can delete at once,
 * while `onEdit` is called straight from the click.
 */
import { Pencil, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

/**
 * Classes for the `ul` around the rows, which draw the lines between them.
 */
export const PRICE_LIST = 'divide-y divide-line-soft border-line-soft border-t'

interface DeliveryPriceRowProps {
  noun: 'tier' | 'zone'
  name: string
  swatch?: string
  badge: ReactNode
  /** Its distances and fee. */
  facts: string[]
  /**
   * Null and 0 both leave out the "Free over" part. Otherwise it is added after the facts, so two
   * facts and a threshold make three parts joined by dots.
   */
  freeOver: number | null
  onEdit: () => void
  /** Called once the user has confirmed. */
  onDelete: () => void
}

export function DeliveryPriceRow({
  noun,
  name,
  swatch,
  badge,
  facts,
  freeOver,
  onEdit,
  onDelete,
}: DeliveryPriceRowProps) {
  const { formatPrice } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  // Cancelling ends here without calling the parent. `noun` fills the title, so the same row
  // serves tiers and zones.
  const askToDelete = async () => {
    const message = `New orders are no longer priced by "${name}".`
    if (
      await confirm({ title: `Delete ${noun}`, message, confirmLabel: 'Delete', tone: 'danger', undo: null })
    )
      onDelete()
  }
  return (
    <li className="flex items-center gap-1 py-2.5 text-sm">
      {swatch && <span className="mr-2 size-4 shrink-0 rounded-sm" style={{ background: swatch }} />}
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 font-medium">
          <span className="wrap-anywhere min-w-0">{name}</span>
          {badge}
        </p>
        <p className="text-ink-soft tabular-nums">
          {[...facts, ...(freeOver ? [`Free over ${formatPrice(freeOver)}`] : [])].join(' · ')}
        </p>
      </div>
      <IconButton label={`Edit ${noun}`} icon={<Pencil />} onClick={onEdit} />
      <IconButton label={`Delete ${noun}`} icon={<Trash2 />} onClick={askToDelete} />
      {dialog}
    </li>
  )
}
