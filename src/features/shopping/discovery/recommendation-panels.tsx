/*
 * Shows recommendation lists, either trending products at once or results for a product or
 * customer the user picks. ChooserPanel loads the choices and remembers the pick, then mounts
 * Results with its id, which sends the request. Both kinds of panel draw their items through
 * RecommendationRows and tell the user when the engine reports a fallback.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Field } from '@/ui/field'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'
import { SearchableSelect, type SelectOption } from '@/ui/searchable-select'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import type { ChooserTexts } from './chooser-panels'
import { choicesQuery, type EnrichedRecommendation, recommendationsQuery } from './recommendations-service'

/**
 * Scores are clamped to the range 0 to 1 before becoming a percentage: 0.873 shows as 87%, 1.4 as
 * 100% and -0.2 as 0%. A product with an empty name is shown by the first eight characters of its
 * id. The product id is the row key, so it must not repeat within a list.
 */
function RecommendationRows({
  items,
  ranked = false,
}: {
  items: EnrichedRecommendation[]
  /**
   * Adds a position number from the array index, starting at 1, so items must arrive already in
   * rank order.
   */
  ranked?: boolean
}) {
  return (
    <ol
      aria-label="Recommendations"
      className="divide-y divide-line-soft rounded-xl border border-line bg-surface text-sm tabular-nums"
    >
      {items.map(({ productId, productName, productImage, score, reason }, index) => (
        <li key={productId} className="flex items-center gap-3 px-4 py-2.5">
          {ranked && (
            <span className="grid size-7 shrink-0 place-items-center rounded-full bg-brand-50 font-medium text-brand-700">
              {index + 1}
            </span>
          )}
          <ProductPicture url={productImage} />
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium">{productName || `Product ${productId.slice(0, 8)}...`}</p>
            <p className="truncate text-ink-soft">{reason}</p>
          </div>
          <div className="text-right">
            <p className="font-semibold">{`${Math.round(Math.min(1, Math.max(0, score)) * 100)}%`}</p>
            <p className="text-ink-faint text-xs">match</p>
          </div>
        </li>
      ))}
    </ol>
  )
}

/**
 * Needs no choice from the user, so it requests on mount. A fallback containing 'backfill' is
 * explained in plain words, and other fallback values are not mentioned here. While data is still
 * undefined the empty check is false, so the empty state cannot flash up during loading.
 */
export function TrendingProductsPanel() {
  const query = useQuery(recommendationsQuery(useStoreId(), { type: 'trending' }))
  return (
    <QueryState
      query={query}
      loading={<ListRowsSkeleton />}
      errorTitle="Failed to load trending products"
      isEmpty={query.data?.items.length === 0}
      empty={
        <EmptyState
          title="No Trending Products"
          description="Trending products will appear once you have sales history."
        />
      }
    >
      {({ items, fallbackUsed }) => (
        <div className="flex flex-col gap-3">
          <p className="text-ink-soft text-sm">{`Showing ${items.length} products`}</p>
          {fallbackUsed?.includes('backfill') && (
            <Notice>
              You have limited sales history so far, so this list is filled out with featured and recent
              products. As sales grow, it shifts to true trending by sales velocity.
            </Notice>
          )}
          <RecommendationRows items={items} ranked />
        </div>
      )}
    </QueryState>
  )
}

/**
 * Mounted only once an id exists, so the request never goes out without one. Choosing another
 * option changes the id and with it the query key, which starts a new request.
 */
function Results({ texts, id }: { texts: ChooserTexts; id: string }) {
  const { type } = texts
  // A personalized request carries the id as customerId, the other types as productId. The engine
  // gets one or the other, never both.
  const query = useQuery(
    recommendationsQuery(
      useStoreId(),
      type === 'personalized' ? { type, customerId: id } : { type, productId: id },
    ),
  )
  return (
    <QueryState
      query={query}
      loading={<ListRowsSkeleton />}
      errorTitle={texts.error}
      isEmpty={query.data?.items.length === 0}
      empty={<EmptyState title={texts.empty} />}
    >
      {({ items, fallbackUsed }) => (
        <>
          {fallbackUsed && <Notice tone="warning">{`Fallback used: ${fallbackUsed}`}</Notice>}
          <p className="text-ink-soft text-sm">{`Showing ${items.length} ${texts.results}`}</p>
          <RecommendationRows items={items} />
        </>
      )}
    </QueryState>
  )
}

export function ChooserPanel({ texts }: { texts: ChooserTexts }) {
  // Follows from the texts, and selects the source of the choices, the wording and whether typing
  // triggers a server search.
  const subject = texts.type === 'personalized' ? 'customer' : 'product'
  // Keeps the whole option, not just its id, because the label is still needed after a later
  // search no longer returns it.
  const [chosenOption, setChosenOption] = useState<SelectOption>()
  const [search, setSearch] = useState('')
  // The search text enters the query key only after 250 ms without typing, so a quickly typed word
  // causes one request and not one per letter. keepPreviousData leaves the old suggestions in
  // place while the next ones load, so isLoading is true only when there is nothing to show yet.
  const choices = useQuery({
    ...choicesQuery(useStoreId(), subject, useDebouncedValue(search, 250)),
    placeholderData: keepPreviousData,
  })
  const suggestions: SelectOption[] = choices.data ?? []
  // Adds the chosen option back when the current suggestions lack it, otherwise the select would
  // hold a value with no matching label. For example, after choosing a mug and searching for
  // "boot" with 12 hits, there are 13 options with the mug last. If the mug is among the hits, it
  // is not added twice.
  const options =
    chosenOption && !suggestions.some(({ value }) => value === chosenOption.value)
      ? [...suggestions, chosenOption]
      : suggestions
  return (
    <div className="flex flex-col gap-3">
      <Field label={texts.label} className="max-w-lg">
        <SearchableSelect
          options={options}
          value={chosenOption?.value}
          onChange={(id) => setChosenOption(options.find(({ value }) => value === id))}
          onSearch={subject === 'product' ? setSearch : undefined}
          loading={choices.isLoading}
          placeholder={`Choose a ${subject}…`}
          searchPlaceholder={`Search ${subject}s…`}
          emptyText={`No matching ${subject}`}
        />
      </Field>
      {choices.isError && (
        <Notice
          tone="danger"
          title={`Failed to load ${subject}s`}
          action={
            <Button size="sm" onClick={() => choices.refetch()}>
              Retry
            </Button>
          }
        />
      )}
      {chosenOption ? (
        <Results texts={texts} id={chosenOption.value} />
      ) : (
        <EmptyState
          title={subject === 'product' ? 'Select a Product' : 'Select a Customer'}
          description={texts.prompt}
          action={
            texts.type === 'bundle' && (
              <p className="text-ink-faint text-xs">
                Bundles combine semantic similarity (40%) with co-purchase patterns (60%)
              </p>
            )
          }
        />
      )}
    </div>
  )
}
