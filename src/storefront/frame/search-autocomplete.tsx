/*
 * Suggests up to five products while the shopper types, and leads to the full results on submit.
 * The text is trimmed, delayed by 300 ms and then queried, as long as the list is open. Typing or
 * focusing the field opens the list; Escape, a press outside, focus moving elsewhere, a submit or
 * a chosen product closes it.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Search, X } from 'lucide-react'
import { type FormEvent, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { ProductImage } from '../catalogue/product-image'
import { ProductLink } from '../catalogue/product-link'
import { variantLabel } from '../catalogue/product-row'
import { NO_FULL_MATCH, productsQuery } from '../catalogue/product-service'
import { formatKes } from './format-kes'
import { useOutsidePress } from './use-outside-press'

export function SearchAutocomplete({ className }: { className?: string }) {
  const navigate = useNavigate()
  const field = useRef<HTMLInputElement>(null)
  const [text, setText] = useState('')
  const [isOpen, setOpen] = useState(false)
  const form = useOutsidePress<HTMLFormElement>(() => setOpen(false))
  const words = text.trim()
  // Typing "lap" and going on to "laptop" within 300 ms asks for "laptop" alone.
  const query = useDebouncedValue(words, 300)
  const { data, isFetching, isPlaceholderData } = useQuery({
    ...productsQuery({ query, eachOnce: true, limit: 5 }),
    enabled: isOpen && query !== '',
    placeholderData: keepPreviousData,
  })
  // Until the answer comes, the products are the last search's, whose lack of any says nothing of this one.
  const isKnown = !isPlaceholderData || data?.total !== 0
  // Both are checked because query lags behind words: just after clearing, words is empty while
  // query still holds the old text. Undefined draws no list, whereas an empty array draws the "No
  // results" line. If the last search found nothing and the next is under way, isKnown is false
  // and that line stays away.
  const suggestions = words && query && isKnown ? data?.products : undefined

  function close() {
    setOpen(false)
    // The list opens on focus, so a field that kept it would not open the list when pressed again.
    field.current?.blur()
  }
  function submit(event: FormEvent) {
    event.preventDefault()
    // With only spaces typed, the list and the focus stay as they are.
    if (!words) return
    // Takes words, not query, so that Enter pressed within the delay searches for what the field
    // shows.
    void navigate(`/search?q=${encodeURIComponent(words)}`)
    close()
  }
  function clear() {
    setText('')
    // The Clear button vanishes with the text, so the focus has to go somewhere. Focusing opens
    // the list, but without words there is nothing to draw.
    field.current?.focus()
  }

  return (
    <search className={cn('relative', className)}>
      <form
        ref={form}
        onSubmit={submit}
        onKeyDown={({ key }) => {
          if (key !== 'Escape' || !isOpen) return
          // The focus may be on a suggestion that is about to go. Focusing the field calls
          // onFocus, which opens the list, so closing has to come after it.
          field.current?.focus()
          setOpen(false)
        }}
        onBlur={({ relatedTarget, currentTarget }) => {
          // Without another element it is a press, which may be on one of the suggestions.
          if (relatedTarget && !currentTarget.contains(relatedTarget)) setOpen(false)
        }}
      >
        <Input
          ref={field}
          aria-label="Search the marketplace"
          placeholder="Search for products, brands, or stores..."
          enterKeyHint="search"
          autoComplete="off"
          className="h-11 rounded-full border-line bg-canvas pr-1 pl-4"
          value={text}
          onValueChange={(typed) => {
            setText(typed)
            // After Escape the field still has the focus, so onFocus won't fire; typing opens the
            // list again.
            setOpen(true)
          }}
          onFocus={() => setOpen(true)}
          leading={isFetching ? <Spinner /> : <Search />}
          trailing={
            text && <IconButton label="Clear" icon={<X />} className="rounded-full" onClick={clear} />
          }
        />
        {isOpen && suggestions && (
          <div className="absolute inset-x-0 top-full z-20 mt-2 max-h-[calc(100dvh-8rem)] animate-appear overflow-y-auto rounded-xl bg-surface p-2 shadow-pop">
            {suggestions.length === 0 ? (
              <p className="truncate p-4 text-center text-ink-soft">No results found for "{query}"</p>
            ) : (
              <>
                <p className="px-2 py-1 font-medium text-ink-faint text-xs">
                  {data?.is_partial ? NO_FULL_MATCH : 'Products'}
                </p>
                {suggestions.map((product) => (
                  <ProductLink
                    key={product.variant_id}
                    product={product}
                    onClick={() => {
                      // A chosen product ends the search, so the field is emptied; after a submit
                      // the words stay in it.
                      setText('')
                      close()
                    }}
                    className="focus-ring-inside flex items-center gap-3 rounded-lg p-2 hover:bg-canvas"
                  >
                    <ProductImage src={product.variant_image} alt="" className="size-11 rounded-md" />
                    <span className="min-w-0 flex-1">
                      <span className="block truncate font-medium">{product.product_name}</span>
                      <span className="block truncate text-ink-faint text-xs">
                        {[variantLabel(product), product.store_name].filter(Boolean).join(' · ')}
                      </span>
                    </span>
                    <span className="font-medium tabular-nums">{formatKes(product.final_price)}</span>
                  </ProductLink>
                ))}
                <button
                  type="submit"
                  className="focus-ring-inside w-full truncate rounded-lg p-3 font-medium text-brand-700 hover:bg-canvas"
                >
                  View all results for "{words}"
                </button>
              </>
            )}
          </div>
        )}
      </form>
    </search>
  )
}
