/*
 * Draws the page title with its figures and, for users who may manage the inventory, the row of
 * actions. It holds no state: the buttons report a dialog name or an add request to the page, and
 * bulk editing is a plain link to its own route. Label and WIDE_ONLY shrink the row on phones
 * through CSS alone, so no code measures the screen.
 */
import { Layers, Plus, Sparkles, SquarePen, Tag } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Badge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import type { InventoryDialog } from './inventory-dialogs'

export interface InventoryHeaderProps {
  /** The number of products and variants shown. */
  description: ReactNode
  /**
   * When false, the whole row of actions is left out, including the pricing button.
   */
  canManage: boolean
  /** The number of online products without a price; 0 hides the button. */
  unpriced: number
  onOpen: (dialog: InventoryDialog) => void
  onAddSimple: () => void
  onAddWithVariants: () => void
}

/** On phones the icons are hidden, so that the buttons fit on one line. */
const WIDE_ONLY = 'max-sm:hidden'

/**
 * The rest object add holds the two add callbacks, which the last two buttons call.
 */
export function InventoryHeader({ description, canManage, unpriced, onOpen, ...add }: InventoryHeaderProps) {
  // Fits the tooltip to the count: 1 gives "1 online product has … and is blocked", 3 gives "3
  // online products have … and are blocked".
  const [have, are] = unpriced === 1 ? ['product has', 'is'] : ['products have', 'are']
  return (
    <PageHeader
      title="Inventory Management"
      description={description}
      actions={
        canManage && (
          <>
            {unpriced > 0 && (
              <Button
                icon={<Tag />}
                title={`${unpriced} online ${have} a $0 or negative price and ${are} blocked from selling online`}
                onClick={() => onOpen('pricing')}
              >
                <Label long="Fix online pricing" short="Fix pricing" />
                <Badge tone="warning">{unpriced}</Badge>
              </Button>
            )}
            <Button
              icon={<Sparkles className={WIDE_ONLY} />}
              title="AI tools for your catalog — enhance copy, clean up images, or generate missing product images"
              onClick={() => onOpen('ai-tools')}
            >
              <Label long="Enhance with AI" short="AI" />
            </Button>
            <Link
              to="/inventory/bulk-edit"
              title="Edit many products at once in a spreadsheet"
              className={buttonStyles()}
            >
              <SquarePen aria-hidden="true" className={WIDE_ONLY} />
              <Label long="Bulk Edit" short="Bulk" />
            </Link>
            <Button variant="primary" icon={<Plus />} onClick={add.onAddSimple}>
              Quick Add
            </Button>
            <Button icon={<Layers className={WIDE_ONLY} />} onClick={add.onAddWithVariants}>
              <Label long="Add with Variants" short="+ Variants" />
            </Button>
          </>
        )
      }
    />
  )
}

/** The short label on phones, else the long one. */
function Label({ long, short }: { long: string; short: string }) {
  // Both texts are rendered and the breakpoint hides one of them, so a button never shows both at
  // once.
  return (
    <>
      <span className="sm:hidden">{short}</span>
      <span className="max-sm:hidden">{long}</span>
    </>
  )
}
