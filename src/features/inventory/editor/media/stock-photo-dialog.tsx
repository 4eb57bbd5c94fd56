/*
 * Lets the user search for pictures by text and pass the address of one to the caller. A search
 * starts only with a click on the button, not while typing, and its results live in the mutation,
 * so they vanish with the dialog. Choosing a picture neither uploads anything nor closes the
 * dialog here: both are up to the caller.
 */
import { useMutation } from '@tanstack/react-query'
import { ImageIcon } from 'lucide-react'
import { useState } from 'react'
import { searchStockPhotos } from '@/services/media/stock-photos'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

export interface StockPhotoDialogProps {
  /** The initial search text. */
  about: string
  /**
   * Receives the address of the full picture, not that of the thumbnail shown in the grid.
   */
  onChoose: (url: string) => void
  onClose: () => void
}

/** Searches for free stock photos. */
export function StockPhotoDialog({ about, onChoose, onClose }: StockPhotoDialogProps) {
  // `about` only fills the field at first; a later change of it doesn't replace what the user has
  // typed.
  const [query, setQuery] = useState(about)
  // A mutation rather than a query, so that nothing is requested on opening. Its data is undefined
  // before the first success and again as soon as another search starts, hence the default: the
  // old pictures make way for the prompt while the new ones load.
  const {
    mutate: search,
    data: results = [],
    isPending,
    error,
  } = useMutation({ mutationFn: searchStockPhotos })
  // A text of spaces only leaves the button disabled. An error appears beside the button, with a
  // general sentence if it has no message of its own. A result without a thumbnail shows its full
  // picture.
  return (
    <Dialog
      guarded
      icon={<ImageIcon aria-hidden="true" className="mt-1.5 size-4 text-ink-faint" />}
      title="Image helper"
      onClose={onClose}
      bodyClassName="flex flex-col gap-4"
    >
      <Field
        label="Search images"
        hint="We'll search high-quality stock images on Pexels based on your product name."
      >
        <Input value={query} onValueChange={setQuery} placeholder="e.g. Nike running shoes" />
      </Field>
      <div className="flex items-center gap-3">
        <Button variant="primary" busy={isPending} disabled={!query.trim()} onClick={() => search(query)}>
          {isPending ? 'Searching…' : 'Search'}
        </Button>
        {error && (
          <p role="alert" className="text-danger-ink text-sm">
            {error.message || 'Unable to search images right now'}
          </p>
        )}
      </div>
      {results.length === 0 ? (
        <p className="text-ink-soft text-sm">
          Enter a short description (or use the product name), then click Search to see image suggestions.
        </p>
      ) : (
        <ul className="grid grid-cols-2 gap-3 sm:grid-cols-3">
          {results.map(({ id, url, thumbnailUrl, photographer }) => (
            <li key={id}>
              <button
                type="button"
                onClick={() => onChoose(url)}
                className="focus-ring relative block aspect-square w-full overflow-hidden rounded-lg border border-line hover:border-brand-600"
              >
                <img
                  src={thumbnailUrl || url}
                  alt={query}
                  loading="lazy"
                  className="size-full object-cover"
                />
                {photographer && (
                  <span className="absolute inset-x-0 bottom-0 truncate bg-ink/70 px-2 py-1 text-left text-white text-xs">
                    {photographer}
                  </span>
                )}
              </button>
            </li>
          ))}
        </ul>
      )}
    </Dialog>
  )
}
