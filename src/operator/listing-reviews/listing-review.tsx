/*
 * Shows one submitted listing and sends the operator's verdict on it, either product by product or
 * as a rejection of the whole. `ListingReviewView` loads the review and owns the single mutation
 * that both routes share. `Items` keeps the choices made so far and turns them into a decision,
 * while `ItemRow` only displays a choice and reports changes. After a verdict, or when the review
 * turns out to be decided already, control returns to the queue through `onBack`.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Check, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { toastError } from '@/ui/toast'
import { MERCHANT_KEYS } from '../merchants/merchants-service'
import { firstDecision, type PendingItemDecision, resolveItemReason } from './item-decisions'
import {
  type ListingDecision,
  type ListingQueueEntry,
  type ListingReview,
  listingQueueQuery,
  listingReviewQuery,
  reviewMerchantListing,
} from './listing-reviews-service'
import { ReasonPicker } from './reason-picker'
import { RejectListingDialog } from './reject-listing-dialog'

type Item = ListingReview['items'][number]

/**
 * `as const` keeps each `decision` as a literal type, so it fits `PendingItemDecision` without a
 * cast.
 */
const CHOICES = [
  { decision: 'approved', label: 'Approve', icon: <Check />, chosen: 'border-current text-success-ink' },
  { decision: 'rejected', label: 'Reject', icon: <X />, chosen: 'border-current text-danger-ink' },
] as const

interface ItemRowProps {
  item: Item
  currency: string
  choice: PendingItemDecision
  onChange: (choice: PendingItemDecision) => void
}

/**
 * Holds no state of its own. Each change sends up the whole choice with one part replaced, so a
 * reason survives a switch to Approve and back to Reject. A missing price shows a dash, while a
 * price of 0 is formatted as an amount.
 */
function ItemRow({ item, currency, choice, onChange }: ItemRowProps) {
  return (
    <li className="flex flex-wrap items-center gap-3 p-4 text-sm">
      <ProductPicture url={item.primary_media_url} className="w-14" />
      <div className="min-w-0 grow basis-40">
        <p className="break-words font-medium text-ink">{item.name}</p>
        <p className="text-ink-soft tabular-nums">
          {item.price === null ? '—' : formatAmount(item.price, currency)}
        </p>
      </div>
      <fieldset aria-label={item.name} className="flex gap-2">
        {CHOICES.map(({ decision, label, icon, chosen }) => (
          <Button
            key={decision}
            icon={icon}
            variant={choice.decision === decision ? 'secondary' : 'ghost'}
            aria-pressed={choice.decision === decision}
            className={cn(choice.decision === decision && chosen)}
            onClick={() => onChange({ ...choice, decision })}
          >
            {label}
          </Button>
        ))}
      </fieldset>
      {choice.decision === 'rejected' && (
        <div className="w-full">
          <ReasonPicker value={choice} onValueChange={(reason) => onChange({ ...choice, ...reason })} />
        </div>
      )}
    </li>
  )
}

interface ItemsProps {
  review: ListingReview
  isSending: boolean
  onSubmit: (decision: ListingDecision) => void
}

function Items({ review: { items, currency }, isSending, onSubmit }: ItemsProps) {
  const list = useListState({ filters: {}, pageSize: 50 })
  // Holds only the products the operator has touched, by product id. It sits above the paging, so
  // choices are kept when the page changes, but they are lost when the view closes before
  // submitting.
  const [choices, setChoices] = useState<Record<string, PendingItemDecision>>({})
  // An untouched product takes its starting decision from the review itself.
  const choiceOf = (item: Item) => choices[item.product_id] ?? firstDecision(item)
  // Runs over all products, not just the page in view. With 120 products and 50 to a page,
  // submitting from the first page also decides the 70 that weren't shown, mostly by their
  // starting decision if they were left alone.
  const itemDecisions = items.map((item) => {
    const choice = choiceOf(item)
    // An approved product sends no reason, even if one was typed before the switch.
    const reason = choice.decision === 'rejected' ? resolveItemReason(choice) : undefined
    return { product_id: item.product_id, status: choice.decision, reason }
  })
  const rejectedItems = itemDecisions.filter(({ status }) => status === 'rejected')
  function submit() {
    // A blank or whitespace reason resolves to an empty string and stops the submission, also when
    // the product is on another page. With nothing rejected, `every` is true and the review goes
    // out.
    if (rejectedItems.every(({ reason }) => reason)) onSubmit({ itemDecisions })
    else toastError('A reason is required for every rejected product.')
  }
  return (
    <div ref={list.topRef} className="flex scroll-mt-20 flex-col gap-4">
      <Card flush>
        <ul className="divide-y divide-line">
          {list.pageOf(items).map((item) => (
            <ItemRow
              key={item.product_id}
              item={item}
              currency={currency}
              choice={choiceOf(item)}
              onChange={(choice) => setChoices((now) => ({ ...now, [item.product_id]: choice }))}
            />
          ))}
        </ul>
      </Card>
      <PaginationFooter {...list.pagination(items.length)} label="products" />
      <div className="flex items-center justify-between gap-3">
        <p className="text-ink-soft text-sm tabular-nums">{`${items.length - rejectedItems.length} approved · ${rejectedItems.length} rejected`}</p>
        <Button variant="primary" disabled={isSending} onClick={submit}>
          {isSending ? 'Submitting…' : 'Submit review'}
        </Button>
      </div>
    </div>
  )
}

/**
 * Needs a stable `onBack`, because the effect below depends on it and would run again for each new
 * function.
 */
export function ListingReviewView({ entry, onBack }: { entry: ListingQueueEntry; onBack: () => void }) {
  const query = useQuery(listingReviewQuery(entry.id))
  const [isRejecting, setIsRejecting] = useState(false)
  const send = useAppMutation({
    // `'itemDecisions' in decision` is what tells the two kinds of verdict apart, here in the
    // toasts and again in the service.
    mutationFn: (decision: ListingDecision) => reviewMerchantListing(entry.id, decision),
    invalidates: [listingQueueQuery.queryKey, ...MERCHANT_KEYS],
    successToast: ({ status }, decision) => ({
      title: 'itemDecisions' in decision ? 'Listing reviewed' : 'Listing rejected',
      description: `Status: ${status.replace('_', ' ')}`,
      variant: 'success',
    }),
    errorToast: (_, decision) => ('itemDecisions' in decision ? 'Review failed' : 'Reject failed'),
    onSuccess: onBack,
  })
  // `data` is undefined while loading and null once the review has been decided, so the comparison
  // must be strict: a plain falsy test would send the operator back before the review had loaded.
  // The render below shows nothing for null until the effect has left the view.
  useEffect(() => {
    if (query.data !== null) return
    toastError('Review no longer available')
    onBack()
  }, [query.data, onBack])

  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        back={
          <Button variant="ghost" size="sm" icon={<ArrowLeft />} onClick={onBack}>
            Back to queue
          </Button>
        }
        title={entry.store_name}
        description={`${formatCount(entry.item_count, 'product')} submitted for review`}
        actions={<Button onClick={() => setIsRejecting(true)}>Reject entire listing</Button>}
      />
      <QueryState query={query} errorTitle="Failed to load review">
        {(review) => review && <Items review={review} isSending={send.isPending} onSubmit={send.mutate} />}
      </QueryState>
      {isRejecting && (
        <RejectListingDialog
          storeName={entry.store_name}
          onReject={(decisionReason) => send.mutateAsync({ decisionReason })}
          onClose={() => setIsRejecting(false)}
        />
      )}
    </div>
  )
}
