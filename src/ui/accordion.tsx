import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

const UNFOLDING =
  '[interpolate-size:allow-keywords] details-content:h-0 details-content:overflow-clip details-content:transition-[height,content-visibility] details-content:duration-200 details-content:[transition-behavior:allow-discrete] motion-reduce:details-content:transition-none open:details-content:h-auto'

/** Sections under each other that open on their own; the browser's search finds what is in closed ones. */
export function Accordion({ children, className }: { children: ReactNode; className?: string }) {
  return <div className={cn('divide-y divide-line-soft', className)}>{children}</div>
}

export interface AccordionItemProps {
  /** An `AccordionTrigger`, then an `AccordionContent`. */
  children: ReactNode
  defaultOpen?: boolean
  /** Of the items that share a name, one is open at a time. */
  name?: string
}

export function AccordionItem({ children, defaultOpen = false, name }: AccordionItemProps) {
  return (
    <details name={name} open={defaultOpen} className={cn('group/item', UNFOLDING)}>
      {children}
    </details>
  )
}

export interface AccordionTriggerProps {
  children: ReactNode
  /** Short content at the right of the title: a count, a state. */
  aside?: ReactNode
}

export function AccordionTrigger({ children, aside }: AccordionTriggerProps) {
  return (
    <summary className="focus-ring-inside tap-height flex list-none items-center gap-3 rounded-md py-2.5 font-medium text-ink text-sm [&::-webkit-details-marker]:hidden">
      <span className="min-w-0 flex-1">{children}</span>
      {aside && <span className="font-normal text-ink-faint">{aside}</span>}
      <ChevronDown
        aria-hidden="true"
        className="size-4 shrink-0 text-ink-faint transition-transform duration-200 group-open/item:rotate-180"
      />
    </summary>
  )
}

export function AccordionContent({ children }: { children: ReactNode }) {
  return <div className="pb-4 text-ink-soft text-sm">{children}</div>
}
