/*
 * Wraps the settings of one channel in a card that folds. It owns the open state and hands it to
 * `CardHeading`, whose button changes it, while `active` decides the marks and colours.
 */
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { CardHeading } from '@/shared/providers/card-heading'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'

interface ConfigurableSectionCardProps {
  title: string
  description: string
  icon: LucideIcon
  active: boolean
  badge?: string
  /** By default it starts unfolded while `active`. */
  defaultExpanded?: boolean
  children: ReactNode
}

/** One channel inside a section: it has an "Active" mark in place of a switch. */
export function ConfigurableSectionCard({
  active,
  badge,
  defaultExpanded,
  children,
  ...heading
}: ConfigurableSectionCardProps) {
  // Read on the first render only: a later change of `active` neither folds nor unfolds the card.
  // A `defaultExpanded` of false wins over an `active` of true.
  const [isOpen, setIsOpen] = useState(defaultExpanded ?? active)
  const id = useId()
  // Folding unmounts `children`, so state kept inside them is lost.
  return (
    <section
      aria-labelledby={id}
      className={cn('rounded-xl border border-line bg-surface', active && 'ring-1 ring-brand-600/40')}
    >
      <div className="flex items-start gap-4 px-5 py-4">
        <CardHeading
          {...heading}
          id={id}
          isOn={active}
          badges={
            <>
              {active && <Badge tone="success">Active</Badge>}
              {badge && <Badge>{badge}</Badge>}
            </>
          }
          isOpen={isOpen}
          onOpenChange={setIsOpen}
        />
      </div>
      {isOpen && <div className="flex flex-col gap-4 border-line-soft border-t px-5 py-4">{children}</div>}
    </section>
  )
}
