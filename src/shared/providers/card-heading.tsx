/*
 * Draws the top row of a provider's card: icon, title, badges, description and, where there is
 * something to unfold, a button for it. It keeps no state: the parent owns `isOpen` and gets the
 * opposite value on each click.
 */
import { ChevronDown, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'

interface CardHeadingProps {
  /** The title's element id, which labels the card. */
  id: string
  title: string
  description: string
  icon: LucideIcon
  /**
   * Colours the icon only; whether the card is unfolded is up to `isOpen`.
   */
  isOn: boolean
  badges: ReactNode
  isOpen: boolean
  /** Left out where there is nothing to unfold. */
  onOpenChange?: (isOpen: boolean) => void
}

/** The icon, title and "Configure" button of a card whose settings are folded beneath it. */
export function CardHeading({
  id,
  title,
  description,
  icon: Icon,
  isOn,
  badges,
  isOpen,
  onOpenChange,
}: CardHeadingProps) {
  // A fragment, so the icon and the text become direct children of the caller's flex row, which
  // `flex-1` and `basis-60` need. The button points to the title because its own text is the same
  // on every card.
  return (
    <>
      <span
        className={cn(
          'grid size-9 shrink-0 place-items-center rounded-lg [&_svg]:size-5 [&_svg]:stroke-[1.75]',
          isOn ? 'bg-brand-50 text-brand-600' : 'bg-ink/6 text-ink-faint',
        )}
      >
        <Icon aria-hidden="true" />
      </span>
      <div className="min-w-0 flex-1 basis-60">
        <div className="flex flex-wrap items-center gap-2">
          <h3 id={id} className="font-semibold text-ink text-sm">
            {title}
          </h3>
          {badges}
        </div>
        <p className="mt-0.5 text-pretty text-ink-soft text-sm">{description}</p>
        {onOpenChange && (
          <Button
            size="sm"
            variant="ghost"
            className="-ml-2.5 mt-1"
            aria-expanded={isOpen}
            aria-describedby={id}
            onClick={() => onOpenChange(!isOpen)}
          >
            {isOpen ? 'Hide' : 'Configure'}
            <ChevronDown className={cn('transition-transform duration-150', isOpen && 'rotate-180')} />
          </Button>
        )}
      </div>
    </>
  )
}
