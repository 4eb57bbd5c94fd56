import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

/** Sections under each other that open on their own; the browser's search finds what is in closed ones. */
export function Accordion({ children, className }: { children: ReactNode; className?: string }) {
  return <div className={cn('divide-y divide-line-soft', className)}>{children}</div>
}

export interface AccordionItemProps {
  title: ReactNode
  /** Short content at the right of the title: a count, a state. */
  aside?: ReactNode
  children: ReactNode
  defaultOpen?: boolean
  /** Of the items that share a name, one is open at a time. */
  name?: string
}

export function AccordionItem({ title, aside, children, defaultOpen = false, name }: AccordionItemProps) {
  return (
    <details name={name} open={defaultOpen} className="group/item">
      <summary className="focus-ring-inside tap-height flex list-none items-center gap-2 rounded-md py-2.5 font-medium text-ink text-sm [&::-webkit-details-marker]:hidden">
        <ChevronRight
          aria-hidden="true"
          className="size-4 shrink-0 text-ink-faint transition-transform duration-100 group-open/item:rotate-90"
        />
        <span className="min-w-0 flex-1">{title}</span>
        {aside && <span className="font-normal text-ink-faint">{aside}</span>}
      </summary>
      <div className="pb-4 pl-6 text-ink-soft text-sm">{children}</div>
    </details>
  )
}
