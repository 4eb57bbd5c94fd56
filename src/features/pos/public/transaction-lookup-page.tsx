/*
 * Lets a visitor open a sale by a link or by typing its ID. The page takes the ID from the URL,
 * and useSaleLookup fetches the sale and reports loading, failure or data. While it loads, the
 * spinner replaces everything; afterwards the page shows the parts that fit the result. The search
 * card is offered only without a linked ID, and its text lives in the page, so it is still there
 * after a search.
 */
import { ArrowLeft, ReceiptText } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useNavigate, useParams, useSearchParams } from 'react-router'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import type { PublicSale } from '@/services/sales/sales-service'
import { cityLine } from '@/shared/receipts/receipt-rules'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import { SaleSummary } from './sale-summary'
import { useSaleLookup } from './use-sale-lookup'

/**
 * The ID is the one from the URL, so a typed search shows none. It is cut to its first 8
 * characters: "0123456789" reads "ID: 01234567...".
 */
function Loading({ id }: { id: string | undefined }) {
  return (
    <main role="status" className="grid min-h-dvh place-content-center justify-items-center p-6 text-center">
      <Spinner className="size-7 text-brand-600" />
      <p className="mt-4 font-medium text-ink">Loading transaction details...</p>
      <p className="mt-1 text-ink-soft text-sm">Fetching your purchase information</p>
      {id && <p className="mt-3 font-mono text-ink-faint text-xs">{`ID: ${id.slice(0, 8)}...`}</p>}
    </main>
  )
}

/**
 * The address and the city line are each left out when empty, so that no blank lines remain.
 */
function StoreHeader({ store }: { store: PublicSale['store'] }) {
  const place = cityLine(store)
  return (
    <header className="py-2 text-center">
      <h2 className="text-balance font-semibold text-ink text-lg">{store.store_name}</h2>
      {store.address && <p className="text-ink-soft text-sm">{store.address}</p>}
      {place && <p className="text-ink-soft text-sm">{place}</p>}
    </header>
  )
}

/**
 * The card is controlled: it owns neither the text nor the lookup, and reports both to the page.
 */
interface SearchCardProps {
  text: string
  onTextChange: (text: string) => void
  /**
   * Receives a trimmed ID that is never empty.
   */
  onSearch: (id: string) => void
}

function SearchCard({ text, onTextChange, onSearch }: SearchCardProps) {
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page, losing the typed
    // text and the result.
    event.preventDefault()
    // Spaces from a pasted ID are dropped, and a field with nothing but spaces starts no lookup.
    if (text.trim()) onSearch(text.trim())
  }
  return (
    <Card title="Look Up Transaction" description="Enter a transaction ID to view purchase details">
      <form onSubmit={submit} className="flex gap-2">
        <Input
          aria-label="Transaction ID"
          placeholder="Enter Transaction ID"
          autoComplete="off"
          spellCheck={false}
          value={text}
          onValueChange={onTextChange}
        />
        <Button type="submit" variant="primary">
          Search
        </Button>
      </form>
    </Card>
  )
}

/** Shows a sale to whoever holds its receipt; no one needs to sign in. */
export default function TransactionLookupPage() {
  const navigate = useNavigate()
  const { transactionId } = useParams()
  const [parameters] = useSearchParams()
  // An ID in the path wins over "?id=". An empty one becomes undefined because of "||", and the
  // visitor then gets the search card.
  const linkedId = transactionId || parameters.get('id') || undefined
  // Kept here rather than in SearchCard, which is unmounted while Loading is on screen and would
  // forget the text.
  const [text, setText] = useState('')
  // The hook starts with the linked ID by itself; lookUp serves typed searches and retries.
  const { sale, failure, isLoading, clearFailure, lookUp } = useSaleLookup(linkedId)
  useDocumentTitle(sale ? `Receipt · ${sale.store.store_name}` : 'Transaction Lookup')

  // This return must stay below all hooks, as React needs them in the same order in each render.
  if (isLoading) return <Loading id={linkedId} />
  // A failed link offers a retry with the same ID. After a typed search there is no such button,
  // as the search card is still above the notice. "Try Again" just dismisses the notice and sends
  // no request.
  return (
    <main className="mx-auto grid max-w-2xl gap-4 px-4 pt-[calc(1.5rem+var(--safe-top))] pb-[calc(2.5rem+var(--safe-bottom))]">
      <div className="flex items-center justify-between gap-3">
        <h1 className="font-semibold text-ink text-xl tracking-tight">Transaction Lookup</h1>
        <Button variant="ghost" icon={<ArrowLeft />} onClick={() => navigate(-1)}>
          Back
        </Button>
      </div>
      {sale?.store.store_name && <StoreHeader store={sale.store} />}
      {!linkedId && <SearchCard text={text} onTextChange={setText} onSearch={lookUp} />}
      {failure && (
        <Notice tone="danger" title="Unable to Load Transaction">
          <p>{failure}</p>
          {linkedId && (
            <p className="mt-1 break-all">
              Transaction ID: <span className="font-mono text-xs">{linkedId}</span>
            </p>
          )}
          <div className="mt-3 flex flex-wrap gap-2">
            {linkedId && <Button onClick={() => lookUp(linkedId)}>Retry Loading</Button>}
            <Button variant="ghost" onClick={clearFailure}>
              Try Again
            </Button>
          </div>
        </Notice>
      )}
      {sale && <SaleSummary sale={sale} />}
      {!sale && !failure && !linkedId && (
        <EmptyState
          icon={<ReceiptText />}
          title="Transaction Lookup"
          description="Enter a transaction ID above to view purchase details."
        />
      )}
    </main>
  )
}
