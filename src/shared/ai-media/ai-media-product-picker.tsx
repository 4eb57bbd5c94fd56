/*
 * Lets the merchant search the candidate products and pick those a bulk run should cover. It holds
 * no state: the search text and the picked ids come from the shared choices, and each edit goes
 * back through `change`. Single rows and the select-all button share `pick`, which builds a new
 * set each time.
 */
import { ImageIcon } from 'lucide-react'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { matchesSearch } from '@/ui/matches-search'
import { SearchField } from '@/ui/search-field'
import type { AiMediaBulkCandidate, MediaChoices } from './media-choices'
import { Block } from './media-controls'

/**
 * Caps the rows drawn, not the products matched. With 450 matches the list shows 300 rows and "150
 * more", yet Select all still picks all 450.
 */
const MOST_ROWS = 300

interface Props {
  candidates: readonly AiMediaBulkCandidate[]
  /**
   * Picks are kept apart from the search, so a product stays picked when the search text hides its
   * row.
   */
  choices: MediaChoices
  change: (changes: Partial<MediaChoices>) => void
}

export function AiMediaProductPicker({ candidates, choices: { mode, pickedIds, search }, change }: Props) {
  // Everything below works on the matches, so the button selects or clears what the search finds
  // and leaves other picks alone.
  const matches = candidates.filter(({ name }) => matchesSearch([name], search))
  // The length check is needed because `every` is true for an empty list, which would label the
  // button Clear when nothing matches.
  const allPicked = matches.length > 0 && matches.every(({ id }) => pickedIds.has(id))
  // Adds or removes the given products on top of the present picks. With 5 picked and a search
  // that matches 3, one of them picked already, selecting all shown adds two and gives 7.
  const pick = (products: readonly AiMediaBulkCandidate[], picked: boolean) => {
    // Copies the set, since the one in the choices is read-only and React compares state by
    // identity.
    const next = new Set(pickedIds)
    // Adding an id that is present, or deleting one that is absent, does nothing, so a partly
    // picked list needs no special case.
    for (const { id } of products) next[picked ? 'add' : 'delete'](id)
    change({ pickedIds: next })
  }
  // Shown only when there are no candidates at all; a search without matches gets its own message.
  const none =
    mode === 'edit'
      ? 'No products with an image to clean up. Only products that already have an image appear here.'
      : 'No products need a new image. Only products without an image appear here.'
  return (
    <Block label="Which products?" note={`— ${pickedIds.size} selected`}>
      <div className="flex gap-2">
        <div className="min-w-0 flex-1">
          <SearchField
            label="Search products"
            placeholder="Search products…"
            value={search}
            onValueChange={(text) => change({ search: text })}
          />
        </div>
        {candidates.length > 0 && (
          <Button onClick={() => pick(matches, !allPicked)}>
            {allPicked ? 'Clear' : search.trim() ? 'Select all shown' : 'Select all'}
          </Button>
        )}
      </div>
      <ul className="max-h-60 divide-y divide-line overflow-y-auto rounded-lg border border-line text-sm">
        {matches.length === 0 && (
          <li className="p-4 text-center text-ink-soft">
            {candidates.length ? 'No products match your search.' : none}
          </li>
        )}
        {matches.slice(0, MOST_ROWS).map((product) => (
          <li key={product.id}>
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is inside. */}
            <label
              className={cn(
                'flex cursor-pointer items-center gap-3 px-3 py-1.5',
                pickedIds.has(product.id) && 'bg-brand-50',
              )}
            >
              <Checkbox
                aria-label={product.name || 'Unnamed product'}
                checked={pickedIds.has(product.id)}
                onCheckedChange={(picked) => pick([product], picked)}
              />
              {product.thumbnail ? (
                <img
                  src={product.thumbnail}
                  alt=""
                  loading="lazy"
                  className="size-8 shrink-0 rounded-md object-cover"
                />
              ) : (
                <ImageIcon
                  aria-hidden="true"
                  className="size-8 shrink-0 rounded-md bg-canvas p-2 text-ink-faint"
                />
              )}
              <span className="truncate" title={product.name}>
                {product.name}
              </span>
            </label>
          </li>
        ))}
        {matches.length > MOST_ROWS && (
          <li className="p-3 text-center text-ink-soft">{`${matches.length - MOST_ROWS} more. Search to find them.`}</li>
        )}
      </ul>
    </Block>
  )
}
