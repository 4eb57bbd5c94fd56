/*
 * Leads the user through improving product texts with AI: select products, generate proposals,
 * review them, apply the accepted ones. Enhancer loads the descriptions and makes candidates from
 * them, then hands over to EnhancerDialog, which gets its state and actions from
 * `useCatalogEnhancer`. The `step` in that state decides which part and which footer are shown.
 * Selection, Blocked and Review keep no state of their own; they read the enhancer's and call its
 * methods.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, Sparkles } from 'lucide-react'
import { useMemo } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { getDescriptions } from '@/services/products/product-service'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Notice } from '@/ui/notice'
import { Progress } from '@/ui/progress'
import { LongList } from '../long-list'
import {
  type EnhancerCandidate,
  type EnhancerProduct,
  enhancerBlockReason,
  needsEnhancement,
  toEnhancerCandidates,
  validCategories,
} from './enhancer-candidates'
import { firstEdit } from './product-texts'
import { ProductTextsCard } from './product-texts-card'
import { type CatalogEnhancer, type CatalogEnhancerOptions, useCatalogEnhancer } from './use-catalog-enhancer'

export interface AiCatalogEnhancerModalProps {
  isOpen: boolean
  onClose: () => void
  /** The catalogue's rows, of which the first of each product counts. */
  products: readonly EnhancerProduct[]
  categories?: readonly { id: string; name: string }[]
  storeId: string
  /** After products were written. */
  onComplete: () => void
  /**
   * Without it the list of blocked products has no "Add info" buttons.
   */
  onEditProduct?: (productId: string) => void
}

/**
 * Unmounts the content on closing, which discards selection, proposals and edits, so the next
 * opening starts afresh.
 */
export function AiCatalogEnhancerModal({ isOpen, ...props }: AiCatalogEnhancerModalProps) {
  return isOpen ? <Enhancer {...props} /> : null
}

const ICON = <Sparkles aria-hidden="true" className="mt-1.5 size-4 text-brand-600" />
const TITLE = 'Enhance product copy'

/** Loads the descriptions first, which catalogue rows omit. */
function Enhancer({ products, categories = [], ...props }: Omit<AiCatalogEnhancerModalProps, 'isOpen'>) {
  // Read from `props` without being removed, since EnhancerDialog needs both as well.
  const { storeId, onClose } = props
  // The zero times make every opening read anew. Refetching on window focus is off because new
  // data would rebuild the candidates while the user is selecting or reviewing.
  const descriptions = useQuery({
    queryKey: [storeId, 'descriptions', 'enhancer'],
    // A product may have several rows, and the Set asks for it once: rows of p1, p1 and p2 request
    // p1 and p2.
    queryFn: () => getDescriptions([...new Set(products.map(({ product_id }) => product_id))], storeId),
    staleTime: 0,
    gcTime: 0,
    refetchOnWindowFocus: false,
  })
  // Undefined until the descriptions arrive, which keeps the loading dialog up. An empty list is
  // truthy, so a catalogue without candidates goes on to the main dialog and its empty state.
  const candidates = useMemo(
    () => descriptions.data && toEnhancerCandidates(products, descriptions.data),
    [products, descriptions.data],
  )
  if (candidates) return <EnhancerDialog {...props} categories={categories} candidates={candidates} />
  return (
    <Dialog title={TITLE} icon={ICON} size="lg" onClose={onClose}>
      {descriptions.isError ? (
        <FailedState onRetry={() => void descriptions.refetch()} retrying={descriptions.isFetching} />
      ) : (
        <Progress label="Looking through your catalog…" className="py-8" />
      )}
    </Dialog>
  )
}

interface SelectionProps {
  enhancer: CatalogEnhancer
  candidates: readonly EnhancerCandidate[]
  onEditProduct?: (productId: string) => void
}

function Blocked({ enhancer, onEditProduct }: Omit<SelectionProps, 'candidates'>) {
  const { blocked } = enhancer.state
  if (blocked.length === 0) return null
  // Fits the title to the number: "1 selected product needs more info before AI can enhance it",
  // but "2 selected products need … them".
  const [need, them] = blocked.length === 1 ? ['product needs', 'it'] : ['products need', 'them']
  return (
    <Notice
      tone="warning"
      title={`${blocked.length} selected ${need} more info before AI can enhance ${them}`}
      action={
        <Button size="sm" onClick={enhancer.dismissBlocked}>
          Dismiss
        </Button>
      }
    >
      <p>Add the missing details in the product form, then run Enhance again</p>
      <ul className="mt-1 max-h-40 overflow-y-auto">
        {blocked.map((candidate) => (
          <li key={candidate.id} className="flex items-center justify-between gap-2 py-0.5">
            {`${candidate.name.trim() || 'Unnamed product'} — ${enhancerBlockReason(candidate)}`}
            {onEditProduct && (
              <Button size="sm" onClick={() => onEditProduct(candidate.id)}>
                Add info
              </Button>
            )}
          </li>
        ))}
      </ul>
    </Notice>
  )
}

function Selection({ enhancer, candidates, onEditProduct }: SelectionProps) {
  const { selection } = enhancer.state
  // Without the length check an empty list would compare 0 with 0 and show "Select all" as ticked.
  // Comparing sizes is enough as long as the selection holds ids of candidates alone.
  const all = candidates.length > 0 && selection.size === candidates.length
  const toggle = (id: string) => {
    // A copy, because changing the Set in the state would leave its reference the same and React
    // could miss the update.
    const next = new Set(selection)
    // `delete` returns false if the id wasn't there, and then it is added: from {a, b}, toggling b
    // gives {a} and toggling c gives {a, b, c}.
    if (!next.delete(id)) next.add(id)
    enhancer.select(next)
  }
  // With 2 of 5 selected the upper box is indeterminate. Using it replaces the whole selection,
  // with all ids or with none.
  return (
    <>
      <p className="text-pretty text-ink-soft text-sm">
        Choose the products to enhance. AI generates SEO (title, description, keywords) and fills any missing
        description, brand, or subcategory. You review every change before it is applied.
      </p>
      <Blocked enhancer={enhancer} onEditProduct={onEditProduct} />
      <div className="flex items-center justify-between gap-3 text-sm">
        <Checkbox
          label="Select all"
          checked={all}
          indeterminate={!all && selection.size > 0}
          onCheckedChange={(on) => enhancer.select(new Set(on ? candidates.map(({ id }) => id) : []))}
        />
        <span className="text-ink-soft tabular-nums">{`${selection.size} selected`}</span>
      </div>
      {candidates.length === 0 ? (
        <EmptyState title="No products to enhance." />
      ) : (
        <LongList
          items={candidates}
          label="Products"
          rowHeight={36}
          className="rounded-xl border border-line px-4 py-1"
        >
          {(candidate) => (
            <div className="flex items-center justify-between gap-3 py-2">
              <Checkbox
                label={candidate.name.trim() || '(unnamed product)'}
                checked={selection.has(candidate.id)}
                onCheckedChange={() => toggle(candidate.id)}
              />
              {needsEnhancement(candidate) && <Badge>missing details</Badge>}
            </div>
          )}
        </LongList>
      )}
    </>
  )
}

const LABELS = {
  accept: 'Accept',
  unnamed: '(unnamed product)',
  description: 'Description',
  brand: 'Brand',
  subcategory: 'Subcategory',
  noCategory: 'This product has no category set, so the subcategory cannot be saved.',
}

/**
 * `categories` are plain names here, already passed through `validCategories`. A proposal that has
 * no entry in `edits` yet is shown with `firstEdit`, worked out from its texts.
 */
function Review({ enhancer, categories }: { enhancer: CatalogEnhancer; categories: readonly string[] }) {
  const { proposals, edits } = enhancer.state
  return (
    <>
      <p className="text-pretty text-ink-soft text-sm">
        Review the proposed changes. Edit any field, then accept or reject per product. Fields marked{' '}
        <strong className="font-medium text-ink">Please verify</strong> were inferred from the product
        details. Accepted products are made visible online, also those that were hidden.
      </p>
      <LongList items={proposals} label="Proposals" rowHeight={320}>
        {(texts) => (
          <ProductTextsCard
            texts={texts}
            edit={edits.get(texts.productId) ?? firstEdit(texts)}
            labels={LABELS}
            onEdit={enhancer.edit}
            categories={categories}
          />
        )}
      </LongList>
    </>
  )
}

/**
 * What the hook needs plus two props for the dialog itself; those two are split off below and the
 * rest goes to the hook whole.
 */
type EnhancerDialogProps = CatalogEnhancerOptions &
  Pick<AiCatalogEnhancerModalProps, 'onEditProduct' | 'onClose'>

function EnhancerDialog({ onEditProduct, onClose, ...options }: EnhancerDialogProps) {
  const { candidates, categories } = options
  const enhancer = useCatalogEnhancer(options)
  const { step, selection, proposals, edits, message, progress, applied } = enhancer.state
  // Reads `edits` alone, so a proposal without an entry counts as not accepted.
  const acceptedCount = proposals.filter(({ productId }) => edits.get(productId)?.accepted).length
  const names = useMemo(() => validCategories(categories), [categories])

  // No buttons while a run or an apply is going on, so neither can be started twice from here.
  // `applied` is tested before the labels are chosen, because the step is `review` again once
  // applying has finished.
  const footer = () => {
    if (step === 'running' || step === 'applying') return undefined
    if (applied !== null) {
      return (
        <Button variant="primary" onClick={onClose}>
          Done
        </Button>
      )
    }
    // One count serves the label and the disabled state: 3 selected products give "Enhance 3
    // products", and 0 disables the button. In review the accepted products are counted instead.
    const [label, count, onClick] =
      step === 'select'
        ? [`Enhance ${formatCount(selection.size, 'product')}`, selection.size, enhancer.enhance]
        : [`Apply to ${formatCount(acceptedCount, 'product')}`, acceptedCount, enhancer.apply]
    return (
      <>
        <Button onClick={onClose}>Cancel</Button>
        <Button
          variant="primary"
          icon={step === 'select' && <Sparkles />}
          disabled={count === 0}
          onClick={() => void onClick()}
        >
          {label}
        </Button>
      </>
    )
  }

  // The dialog is guarded from the start of a run until the result is in, as closing it then would
  // lose proposals and edits. In review, a null `applied` shows the proposals and a number, even
  // 0, shows the result. The progress bars have different totals: the selected products while
  // enhancing, the accepted ones while applying.
  return (
    <Dialog
      title={TITLE}
      icon={ICON}
      size="lg"
      onClose={onClose}
      guarded={step !== 'select' && applied === null}
      footer={footer()}
      bodyClassName="flex flex-col gap-4 overflow-hidden"
    >
      {message && <Notice tone="warning">{message}</Notice>}
      {step === 'select' && (
        <Selection enhancer={enhancer} candidates={candidates} onEditProduct={onEditProduct} />
      )}
      {step === 'running' && (
        <Progress
          className="py-8"
          label={`Enhancing ${formatCount(selection.size, 'product')}…`}
          value={progress}
          max={selection.size}
        />
      )}
      {step === 'applying' && (
        <Progress className="py-8" label="Applying enhancements…" value={progress} max={acceptedCount} />
      )}
      {step === 'review' && applied === null && <Review enhancer={enhancer} categories={names} />}
      {step === 'review' && applied !== null && (
        <EmptyState
          icon={<CircleCheck />}
          title={`AI enhancements applied to ${formatCount(applied, 'product')}.`}
        />
      )}
    </Dialog>
  )
}
