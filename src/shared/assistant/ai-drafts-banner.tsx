import { type QueryKey, useQuery } from '@tanstack/react-query'
import { Check, Sparkles, X } from 'lucide-react'
import { formatTimeAgo } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import {
  type AiActionProposal,
  approveProposal,
  draftsQuery,
  type ProposalTable,
  rejectProposal,
} from '@/services/assistant/proposals'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

function Description({ proposal }: { proposal: AiActionProposal }) {
  const { formatPrice } = useCurrency()
  const { created_at, rationale } = proposal
  const detail = proposal.detail?.(formatPrice)
  return (
    <div className="min-w-0 flex-1 basis-56 break-words text-sm">
      <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <Badge tone="brand" className="bg-brand-100" icon={<Sparkles aria-hidden="true" />}>
          Draft · AI
        </Badge>
        {detail && <strong className="min-w-0 font-semibold">{detail.title}</strong>}
        <span className="text-ink-faint text-xs">{`· ${formatTimeAgo(created_at)}`}</span>
      </p>
      {(detail?.recipient || detail?.meta) && (
        <p className="mt-1 text-ink-soft">
          {detail.recipient && (
            <>
              For <span className="font-medium text-ink">{detail.recipient}</span>
              {detail.meta && ' · '}
            </>
          )}
          {detail.meta}
        </p>
      )}
      {rationale && <p className="mt-1 text-ink-soft">{rationale}</p>}
    </div>
  )
}

interface AiDraftsBannerProps {
  targetTable: ProposalTable
  /** The page's own query keys that a decision outdates. */
  invalidates: readonly QueryKey[]
}

const failure = (fallback: string) => (error: Error) => ({ title: error.message || fallback })

/** The assistant's drafts for one table, to approve or reject. Renders nothing while there are none. */
export function AiDraftsBanner({ targetTable, invalidates }: AiDraftsBannerProps) {
  const { data } = useQuery(draftsQuery(useStoreId(), targetTable))
  const { confirm, dialog } = useConfirmDialog()
  const outdated = [['proposals'], ...invalidates]
  const approve = useStoreMutation({
    mutationFn: (storeId, id: string) => approveProposal(id, storeId),
    invalidates: outdated,
    successToast: 'Approved — the item is now live.',
    errorToast: failure('Could not approve this suggestion.'),
  })
  const reject = useStoreMutation({
    mutationFn: (storeId, id: string) => rejectProposal(id, storeId),
    invalidates: outdated,
    errorToast: failure('Could not reject this suggestion.'),
  })
  const askToReject = async (id: string) => {
    const message = 'This dismisses the AI suggestion.'
    if (
      await confirm({
        title: 'Reject suggestion?',
        message,
        confirmLabel: 'Reject',
        tone: 'danger',
        undo: 'You can always ask again.',
      })
    )
      reject.mutate(id)
  }

  if (!data?.proposals.length) return null
  return (
    <section aria-label="AI suggestions" className="rounded-xl border border-brand-200 bg-brand-50 px-4 pt-3">
      <h2 className="flex items-center gap-2 font-semibold text-brand-800 text-sm">
        <Sparkles aria-hidden="true" className="size-4" />
        {`${formatCount(data.proposals.length, 'AI suggestion')} awaiting your review`}
      </h2>
      <ul className="divide-y divide-brand-200">
        {data.proposals.map((proposal) => {
          const isBusy = [approve.pendingInput, reject.pendingInput].includes(proposal.id)
          return (
            <li key={proposal.id} className="flex flex-wrap items-center gap-3 py-3">
              <Description proposal={proposal} />
              {data.canApprove ? (
                <div className="flex gap-1">
                  <Button
                    size="sm"
                    icon={<Check />}
                    busy={isBusy}
                    onClick={() => approve.mutate(proposal.id)}
                  >
                    Approve
                  </Button>
                  <IconButton
                    size="sm"
                    label="Reject suggestion"
                    icon={<X />}
                    disabled={isBusy}
                    onClick={() => askToReject(proposal.id)}
                  />
                </div>
              ) : (
                <p className="text-ink-soft text-xs">Needs approval permission</p>
              )}
            </li>
          )
        })}
      </ul>
      {dialog}
    </section>
  )
}
