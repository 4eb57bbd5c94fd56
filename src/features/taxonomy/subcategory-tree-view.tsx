/*
 * Draws the subcategory tree as one flat, virtualised list in which indentation and guide lines
 * show the nesting. treeRows turns the roots and the set of folded ids into rows, and VirtualRows
 * draws those near the viewport once the list's place in its scroller is known. Folding is not
 * kept here: a click passes the id up through onFold, and the caller answers with a new collapsed
 * set, from which the rows are built again.
 */
import { ChevronRight } from 'lucide-react'
import { type CSSProperties, memo, useCallback, useMemo, useState } from 'react'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { VirtualRows } from '@/ui/virtual-rows'
import { ActiveStatus } from './active-status'
import { RowActions, Thumbnail } from './subcategory-entry'
import { type Node, type TreeRow, treeRows } from './subcategory-rows'

/** The same for all, so that none has to be measured. */
const ROW_HEIGHT = 60

/**
 * The shared part of each guide line. The place and the thickness are added where it is used.
 */
const LINE = 'absolute bg-line-strong'

/** The lines that lead to a row from its parent, and past it to the rows that follow. */
function Guides({ depth, lines, isLast }: TreeRow) {
  // A root has no parent to be joined to, so it starts at the left edge.
  if (depth === 0) return null
  // Draws one column for each entry in lines, then one for the row's own elbow, which makes as
  // many columns as the depth. Rain at depth 2 with lines [true] gets a full-height line for Work
  // further down, then its elbow. Being last, its vertical stops halfway.
  return (
    <span aria-hidden="true" className="flex shrink-0">
      {lines.map((goesOn, level) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a level has no other name.
        <span key={level} className="relative w-(--step)">
          {goesOn && <span className={cn(LINE, 'inset-y-0 left-1/2 w-px')} />}
        </span>
      ))}
      <span className="relative w-(--step)">
        <span className={cn(LINE, 'top-0 left-1/2 w-px', isLast ? 'h-1/2' : 'h-full')} />
        <span className={cn(LINE, 'top-1/2 right-0 left-1/2 h-px')} />
      </span>
    </span>
  )
}

interface BranchRowProps {
  row: TreeRow
  isCollapsed: boolean
  /**
   * Should keep its identity between renders, or memo can't skip any row.
   */
  onFold: (id: string) => void
}

/** Scrolling renders only the rows that come into view. */
const BranchRow = memo(function BranchRow({ row, isCollapsed, onFold }: BranchRowProps) {
  const { node, depth } = row
  const { name, description, active, children, categories } = node
  // Roots stand out by a stronger border, a larger thumbnail and a bolder name, and only they show
  // the category. Deeper rows tell their level to screen readers instead, counted from 1, so depth
  // 1 reads "Level 2".
  const isRoot = depth === 0
  return (
    <>
      <Guides {...row} />
      <div className="min-w-0 flex-1 py-[3px]">
        <div
          className={cn(
            'flex h-full items-center gap-2 rounded-lg border bg-surface px-2 sm:gap-3 sm:px-3',
            isRoot ? 'border-line-strong' : 'border-line',
          )}
        >
          {children.length > 0 ? (
            <button
              type="button"
              title={isCollapsed ? 'Expand' : 'Collapse'}
              aria-label={`${isCollapsed ? 'Expand' : 'Collapse'} ${name}`}
              aria-expanded={!isCollapsed}
              onClick={() => onFold(node.id)}
              className="focus-ring tap-height -mx-1 grid h-8 w-6 shrink-0 place-items-center rounded-md text-ink-faint hover:bg-ink/6 hover:text-ink [&_svg]:size-4"
            >
              <ChevronRight
                aria-hidden="true"
                className={cn('transition-transform duration-100', !isCollapsed && 'rotate-90')}
              />
            </button>
          ) : (
            <span className="-mx-1 w-6 shrink-0 max-sm:w-2" />
          )}
          <Thumbnail subcategory={node} className={cn(isRoot ? 'size-10' : 'size-8', 'max-sm:hidden')} />
          <div className="min-w-0 flex-1">
            <p className="flex min-w-0 items-center gap-2">
              <span
                className={cn(
                  'truncate',
                  isRoot ? 'font-semibold' : 'font-medium',
                  active ? 'text-ink' : 'text-ink-faint',
                )}
              >
                {name}
              </span>
              {!isRoot && <span className="sr-only">{`Level ${depth + 1}`}</span>}
              {children.length > 0 && <Badge className="shrink-0 tabular-nums">{children.length}</Badge>}
              {isRoot && (
                <span className="shrink-0 text-ink-faint max-md:hidden">{`· ${categories?.name ?? ''}`}</span>
              )}
            </p>
            {description && (
              <p className={cn('truncate text-xs', active ? 'text-ink-soft' : 'text-ink-faint')}>
                {description}
              </p>
            )}
          </div>
          <ActiveStatus active={active} className="w-20 max-sm:hidden" />
          <RowActions subcategory={node} />
        </div>
      </div>
    </>
  )
})

export interface SubcategoryTreeViewProps {
  roots: readonly Node[]
  /**
   * The ids of folded nodes. Replace the set to change it, since the rows are memoised by its
   * identity.
   */
  collapsed: ReadonlySet<string>
  onFold: (id: string) => void
}

/** Whole branches, one below the other. Only the visible rows are rendered. */
export function SubcategoryTreeView({ roots, collapsed, onFold }: SubcategoryTreeViewProps) {
  // Scrolling keeps the same row objects, so memoised rows are skipped. A fold makes new ones for
  // the whole tree.
  const rows = useMemo(() => treeRows(roots, collapsed), [roots, collapsed])
  // The deeper the tree, the narrower its steps, so that the last level keeps room for its names.
  const levels = rows.reduce((deepest, { depth }) => Math.max(deepest, depth), 1)
  // Starts from 1, so that the step widths below never divide by zero. On a narrow screen 400px
  // wide, 10 levels give 80px / 10 = 8px a step instead of 0.75rem. Folded rows don't count, so
  // folding a deep branch can widen the steps. The type is extended because CSSProperties knows no
  // custom properties.
  const style: CSSProperties & { '--levels': number } = { '--levels': levels }
  // Null until the list is in the document, so the first render has an empty list and the rows
  // follow once it has been measured.
  const [place, setPlace] = useState<{ scroller: Element; offset: number } | null>(null)
  // Must stay the same function. React calls a new ref callback after every render, and since each
  // call stores a new object, that would render without end.
  const findPlace = useCallback((list: HTMLElement | null) => {
    const scroller = list?.closest('.main-content') ?? document.scrollingElement
    // React also calls the ref with null when the list goes away, and then there is nothing to
    // measure.
    if (!list || !scroller) return
    const offset =
      list.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop
    setPlace({ scroller, offset })
  }, [])
  return (
    <ul
      ref={findPlace}
      aria-label="Subcategories"
      style={style}
      className="[--step:min(0.75rem,20vw/var(--levels))] sm:[--step:min(1.5rem,25vw/var(--levels))]"
    >
      {place && (
        <VirtualRows
          items={rows}
          scroller={place.scroller}
          offset={place.offset}
          rowHeight={ROW_HEIGHT}
          spacer={(gap) => <li aria-hidden="true" {...gap} />}
        >
          {(row) => (
            <li key={row.node.id} style={{ height: ROW_HEIGHT }} className="flex">
              <BranchRow row={row} isCollapsed={collapsed.has(row.node.id)} onFold={onFold} />
            </li>
          )}
        </VirtualRows>
      )}
    </ul>
  )
}
