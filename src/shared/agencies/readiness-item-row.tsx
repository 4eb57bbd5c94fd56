/*
 * Renders one checklist item as an icon, its label and an optional detail line, with the look
 * decided by the item's status.
 */
import { CircleCheck, CircleMinus, CircleX } from 'lucide-react'
import type { AgencyReadiness } from '@/services/agencies/agency-service'
import { cn } from '@/ui/cn'

/**
 * Needs an entry for every status an item can have, because the row destructures the lookup and
 * would throw on undefined. The label is what a screen reader announces for the icon.
 */
const MARKS = {
  pass: { Icon: CircleCheck, label: 'Done', colour: 'text-success' },
  fail: { Icon: CircleX, label: 'Outstanding', colour: 'text-danger' },
  not_applicable: { Icon: CircleMinus, label: 'Not applicable', colour: 'text-ink-faint' },
}

export function ReadinessItemRow({ item }: { item: AgencyReadiness['items'][number] }) {
  const { Icon, label, colour } = MARKS[item.status]
  const applies = item.status !== 'not_applicable'
  return (
    <li className="flex gap-2.5 text-sm">
      <Icon role="img" aria-label={label} className={cn('mt-0.5 size-4 shrink-0', colour)} />
      <div className="min-w-0">
        <p className={applies ? 'text-ink' : 'text-ink-faint'}>
          {item.label}
          {!applies && <span className="ml-2 text-xs">does not apply yet</span>}
        </p>
        {item.detail && <p className="text-ink-faint text-xs">{item.detail}</p>}
      </div>
    </li>
  )
}
