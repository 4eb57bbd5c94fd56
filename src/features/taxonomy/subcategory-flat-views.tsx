/*
 * Draws already flattened subcategory rows in two layouts, as cards in a responsive grid or as
 * compact lines in one bordered list. Both take rows in the order given and neither filters, sorts
 * nor nests them. Since the nesting is not drawn, placeOf puts it into words under the name.
 * Status and actions come from the same shared components in both.
 */
import { cn } from '@/ui/cn'
import { ActiveStatus } from './active-status'
import { RowActions, Thumbnail } from './subcategory-entry'
import type { FlatRow } from './subcategory-rows'

/**
 * Joins the category and the parent's name, leaving out whichever is missing. Rain under Winter in
 * Shoes gives "Shoes › Winter", and a root gives just "Shoes".
 */
const placeOf = ({ node, parentName }: FlatRow) =>
  [node.categories?.name, parentName].filter(Boolean).join(' › ')

export function SubcategoryGrid({ rows }: { rows: readonly FlatRow[] }) {
  return (
    <ul aria-label="Subcategories" className="grid gap-4 sm:grid-cols-2 lg:grid-cols-3">
      {rows.map((row) => {
        // An inactive row stays listed and is only drawn in fainter ink.
        const { id, name, description, active } = row.node
        return (
          <li key={id} className="flex flex-col rounded-xl border border-line bg-surface">
            <div className="flex flex-1 items-start gap-3 p-4">
              <Thumbnail subcategory={row.node} className="size-12" />
              <div className="min-w-0 flex-1">
                <p className={cn('truncate font-medium', active ? 'text-ink' : 'text-ink-faint')}>{name}</p>
                <p className="truncate text-ink-faint text-xs">{placeOf(row)}</p>
                <p className={cn('mt-1 line-clamp-2', active ? 'text-ink-soft' : 'text-ink-faint')}>
                  {description}
                </p>
              </div>
            </div>
            <div className="flex items-center justify-between border-line-soft border-t px-4 py-2">
              <ActiveStatus active={active} />
              <RowActions subcategory={row.node} />
            </div>
          </li>
        )
      })}
    </ul>
  )
}

export function SubcategoryList({ rows }: { rows: readonly FlatRow[] }) {
  return (
    <ul
      aria-label="Subcategories"
      className="divide-y divide-line-soft rounded-xl border border-line bg-surface"
    >
      {rows.map((row) => {
        const { id, name, description, active } = row.node
        // Place and description share one line here, and the dash appears only when both have
        // text.
        return (
          <li key={id} className="flex items-center gap-3 px-4 py-2.5">
            <Thumbnail subcategory={row.node} className="size-9" />
            <div className="min-w-0 flex-1">
              <p className={cn('truncate font-medium', active ? 'text-ink' : 'text-ink-faint')}>{name}</p>
              <p className="truncate text-ink-faint text-xs">
                {[placeOf(row), description].filter(Boolean).join(' — ')}
              </p>
            </div>
            <ActiveStatus active={active} className="w-20 max-sm:hidden" />
            <RowActions subcategory={row.node} />
          </li>
        )
      })}
    </ul>
  )
}
