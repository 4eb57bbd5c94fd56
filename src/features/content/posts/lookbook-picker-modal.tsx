/*
 * Lets the user choose published lookbooks in a dialog with a search field and a grid of toggle
 * tiles. The choice is kept as a list of ids, apart from the loaded lookbooks and the search text.
 * On confirm, the ids are turned back into lookbooks, handed to onSelect, and the dialog is
 * closed; cancelling drops the choice.
 */
import { useQuery } from '@tanstack/react-query'
import { BookImage, CircleCheck } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { SearchField } from '@/ui/search-field'
import { Spinner } from '@/ui/spinner'
import { type CmsLookbook, coverOf, publishedLookbooksQuery } from '../lookbooks/lookbooks-service'
import { Picture } from '../picture'

export function LookbookTile({ lookbook }: { lookbook: CmsLookbook }) {
  // Built from spans because the picker puts the tile inside a button, which may not contain block
  // elements such as div. The picture keeps its empty alt text, as the title is written over it.
  return (
    <span className="relative block overflow-hidden rounded-lg text-left">
      <Picture url={coverOf(lookbook)} className="aspect-4/3 w-full" />
      <span className="absolute inset-x-0 bottom-0 grid bg-linear-to-t from-ink/90 to-transparent p-2 pt-8 text-white">
        <span className="truncate font-medium text-sm">{lookbook.title}</span>
        <span className="text-xs">{formatCount(lookbook.images.length, 'image')}</span>
      </span>
    </span>
  )
}

/**
 * onSelect receives the complete new selection, including lookbooks that were selected before, so
 * the caller replaces its list instead of adding to it.
 */
interface LookbookPickerModalProps {
  selectedLookbooks: CmsLookbook[]
  onSelect: (lookbooks: CmsLookbook[]) => void
  onClose: () => void
}

export function LookbookPickerModal({ selectedLookbooks, onSelect, onClose }: LookbookPickerModalProps) {
  const query = useQuery(publishedLookbooksQuery(useStoreId()))
  const [search, setSearch] = useState('')
  // The prop gives the starting value alone; later changes to it don't alter the choice in an open
  // dialog.
  const [ids, setIds] = useState(selectedLookbooks.map(({ id }) => id))
  const publishedLookbooks = query.data ?? []
  // Filters the loaded list in the browser. A selected lookbook that the search hides stays in ids
  // and is still counted in the footer.
  const shownLookbooks = publishedLookbooks.filter(({ title, description }) =>
    matchesSearch([title, description], search),
  )
  const toggle = (id: string) => setIds(ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id])
  const confirm = () => {
    // Filtering the loaded list gives its order, not that of the clicks: with a, b, c loaded and c
    // then a picked, the result is a, c. An id that is not in the loaded list yields nothing.
    onSelect(publishedLookbooks.filter(({ id }) => ids.includes(id)))
    onClose()
  }
  // Emptiness is judged by the filtered list, since the query can hold lookbooks while the search
  // matches none. The title of the empty state tells the two cases apart.
  return (
    <Dialog
      title="Embed Lookbook"
      icon={<BookImage aria-hidden="true" className="mt-1.5 size-5 text-ink-soft" />}
      onClose={onClose}
      bodyClassName="space-y-3"
      footer={
        <>
          <p className="mr-auto text-ink-soft text-sm">{`${formatCount(ids.length, 'lookbook')} selected`}</p>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={ids.length === 0} onClick={confirm}>
            Add Selected
          </Button>
        </>
      }
    >
      <SearchField
        label="Search lookbooks"
        placeholder="Search lookbooks..."
        className="sm:w-full"
        value={search}
        onValueChange={setSearch}
      />
      <QueryState
        query={query}
        loading={<Spinner className="mx-auto my-12" />}
        errorTitle="Failed to load lookbooks"
        isEmpty={shownLookbooks.length === 0}
        empty={
          <EmptyState
            icon={<BookImage />}
            title={search ? 'No lookbooks match your search' : 'No published lookbooks available'}
          />
        }
      >
        {() => (
          <div className="grid grid-cols-2 gap-3 sm:grid-cols-3">
            {shownLookbooks.map((lookbook) => (
              <button
                key={lookbook.id}
                type="button"
                aria-pressed={ids.includes(lookbook.id)}
                onClick={() => toggle(lookbook.id)}
                className="focus-ring relative rounded-lg ring-brand-600 aria-pressed:ring-2"
              >
                <LookbookTile lookbook={lookbook} />
                {ids.includes(lookbook.id) && (
                  <CircleCheck className="absolute top-2 right-2 fill-brand-600 text-white" />
                )}
              </button>
            ))}
          </div>
        )}
      </QueryState>
    </Dialog>
  )
}
