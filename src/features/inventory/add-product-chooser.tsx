/*
 * Offers two ways to add a product and passes the choice to the caller's callbacks. It opens no
 * editor itself and keeps no state, so the caller decides when it is mounted.
 */
import { Layers, Package } from 'lucide-react'
import type { ReactNode } from 'react'
import { Dialog } from '@/ui/dialog'

export interface AddProductChooserProps {
  /**
   * Called after a choice as well, not just when the dialog is dismissed.
   */
  onClose: () => void
  onSimple: () => void
  onWithVariants: () => void
}

/** Asks which editor to open, when another page links here to add a product. */
export function AddProductChooser({ onClose, onSimple, onWithVariants }: AddProductChooserProps) {
  // Makes the click handler for either choice. Closing comes first: if the caller keeps the
  // chooser and the editor in one state, closing last would undo the opening.
  const choose = (open: () => void) => () => {
    onClose()
    open()
  }
  return (
    <Dialog
      title="Add a product"
      description="Choose how you want to create it."
      onClose={onClose}
      bodyClassName="grid gap-2"
    >
      <Choice icon={<Package />} title="Simple product" onClick={choose(onSimple)}>
        A single item — one SKU, price, and stock.
      </Choice>
      <Choice icon={<Layers />} title="Product with variants" onClick={choose(onWithVariants)}>
        Multiple options — sizes, colors, each its own SKU/price.
      </Choice>
    </Dialog>
  )
}

interface ChoiceProps {
  icon: ReactNode
  title: string
  children: ReactNode
  onClick: () => void
}

/**
 * The whole box is one button, so its text can be clicked too. The icon must be a direct child,
 * because the `[&>svg]` classes size and colour it from here.
 */
function Choice({ icon, title, children, onClick }: ChoiceProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="focus-ring flex items-start gap-3 rounded-lg border border-line-strong p-4 text-left text-sm hover:border-ink-faint hover:bg-canvas [&>svg]:mt-0.5 [&>svg]:size-5 [&>svg]:shrink-0 [&>svg]:text-ink-faint"
    >
      {icon}
      <span>
        <span className="block font-medium text-ink">{title}</span>
        <span className="text-ink-soft">{children}</span>
      </span>
    </button>
  )
}
