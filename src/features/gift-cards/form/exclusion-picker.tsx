/*
 * A searchable, paged dialog in which rows are ticked to exclude them from a gift card. It knows
 * nothing of categories or products: the caller supplies the query, the texts to search and a
 * function that turns a row into a Choice. Ticks go straight to the caller's onCheckedChange, and
 * the checked state comes back through choiceOf on the next render, so the dialog holds no
 * selection itself.
 */
import { type ReactNode, useState } from 'react'
import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'

interface Choice {
  /**
   * Also the accessible label of the checkbox.
   */
  name: string
  image: string | null
  /** Stands in for a picture that is missing or doesn't load. */
  symbol: ReactNode
  /**
   * Each text serves as its own React key, so the texts of one row must differ.
   */
  details: string[]
  aside?: ReactNode
  /**
   * Controlled by the caller; a tick shows only once the caller's own state has changed.
   */
  checked: boolean
  disabled?: boolean
  onCheckedChange: (checked: boolean) => void
}

interface ExclusionPickerProps<Row> {
  /**
   * Goes into the title and the button as it is, and in lower case into the empty text and the
   * footer.
   */
  noun: 'Categories' | 'Products'
  placeholder: string
  query: QueryStateProps<Row[]>['query']
  /**
   * Used for more than the search: together with the id these texts form the row's key. Variants
   * of a product share an id, so the texts have to tell them apart.
   */
  searchedTexts: (row: Row) => string[]
  choiceOf: (row: Row) => Choice
  onClose: () => void
}

/**
 * The rest parameter gathers checked, disabled and onCheckedChange, which go to the checkbox
 * unchanged.
 */
function ChoiceRow({ name, image, symbol, details, aside, ...box }: Choice) {
  // Set once the picture fails to load, after which the symbol stays in its place for as long as
  // the row is mounted.
  const [isBroken, setIsBroken] = useState(false)
  return (
    <li className={cn('flex items-center gap-3 py-2 text-sm', box.disabled && 'opacity-60')}>
      <Checkbox aria-label={name} {...box} />
      <span className="grid size-10 shrink-0 place-items-center overflow-hidden rounded-md bg-canvas text-ink-faint [&_svg]:size-4">
        {image && !isBroken ? (
          <img
            src={image}
            alt=""
            loading="lazy"
            className="size-10 object-cover"
            onError={() => setIsBroken(true)}
          />
        ) : (
          symbol
        )}
      </span>
      <div className="wrap-anywhere min-w-0 flex-1">
        <p className="font-medium text-ink">{name}</p>
        {details.map((detail) => (
          <p key={detail} className="text-ink-faint text-xs">
            {detail}
          </p>
        ))}
      </div>
      {aside}
    </li>
  )
}

/** Ticks apply at once, so both buttons only close it. */
export function ExclusionPicker<Row extends { id: string }>({
  noun,
  placeholder,
  query,
  searchedTexts,
  choiceOf,
  onClose,
}: ExclusionPickerProps<Row>) {
  const list = useListState({ filters: { search: '' }, pageSize: 25 })
  // Filtering comes before paging, so the search covers the whole list and the footer counts the
  // matches: 60 matches make three pages of 25, 25 and 10.
  const matches = (query.data ?? []).filter((row) => matchesSearch(searchedTexts(row), list.filters.search))
  return (
    <Dialog
      title={`Search ${noun} to Exclude`}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" onClick={onClose}>
            Add Selected {noun}
          </Button>
        </>
      }
    >
      <div ref={list.topRef} className="pb-2">
        <SearchField
          label={placeholder}
          className="sm:w-full"
          value={list.filters.search}
          onValueChange={(search) => list.setFilters({ search })}
        />
      </div>
      <QueryState
        query={query}
        isEmpty={matches.length === 0}
        empty={<EmptyState title={`No ${noun.toLowerCase()} found`} />}
      >
        {() => (
          <ul className="divide-y divide-line-soft">
            {list.pageOf(matches).map((row) => (
              <ChoiceRow key={[row.id, ...searchedTexts(row)].join()} {...choiceOf(row)} />
            ))}
          </ul>
        )}
      </QueryState>
      <PaginationFooter label={noun.toLowerCase()} {...list.pagination(matches.length)} />
    </Dialog>
  )
}
