/*
 * Lists the assistant's open proposals for one table and lets the user approve or reject them.
 * Proposals with the same wording are folded into one entry, which can be decided as a whole or
 * opened and decided row by row. Either way the buttons hand an array to the same two mutations,
 * which work through it one by one. Rejecting asks for confirmation first; approving doesn't.
 */
import { type QueryKey, useQuery } from '@tanstack/react-query'
import { Check, Sparkles, X } from 'lucide-react'
import { formatStoreDate, formatTimeAgo } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import type { Money } from '@/services/assistant/proposal-details'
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

/**
 * Shows who a proposal is for and why it was made. Not every proposal has a `detail`, so title,
 * recipient and meta may each be absent, and the badge and age then stand alone.
 */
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
        <span className="text-ink-soft text-xs">{`· ${formatTimeAgo(created_at)}`}</span>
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

/** Drafts that say the same, such as one gift card for each of several customers, are decided together. */
function grouped(proposals: AiActionProposal[], money: Money): AiActionProposal[][] {
  // A Map keeps insertion order, so a group stands where its first proposal stood in the list.
  const groups = new Map<string, AiActionProposal[]>()
  for (const proposal of proposals) {
    const detail = proposal.detail?.(money)
    // The recipient is left out of the key on purpose of grouping: the same card for three
    // customers gives one group of three. A proposal without details is keyed by its id and stays
    // alone.
    const key = detail ? `${detail.title}\n${detail.meta}` : proposal.id
    // `push` returns the new length, which is at least 1, so the condition holds only when the
    // group doesn't exist yet.
    if (!groups.get(key)?.push(proposal)) groups.set(key, [proposal])
  }
  return [...groups.values()]
}

interface AiDraftsBannerProps {
  targetTable: ProposalTable
  /** The page's own query keys that a decision outdates. */
  invalidates: readonly QueryKey[]
}

/** One that is refused, such as a card that has expired meanwhile, doesn't hold up the others. */
async function decideAll<Result>(
  proposals: AiActionProposal[],
  decision: string,
  decide: (id: string) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  const refusals: Error[] = []
  // Each decision waits for the one before it. A refusal is collected instead of thrown, so the
  // loop reaches the last proposal.
  for (const { id } of proposals)
    await decide(id).then(
      (result) => results.push(result),
      (error: Error) => refusals.push(error),
    )
  // Only the first refusal's message is reported, however many there were.
  const [refusal] = refusals
  if (!refusal) return results
  // With two of three approved the message begins "2 of 3 suggestions approved." and the reason
  // follows. If none succeeded, the refusal itself is thrown, without a count. A partial success
  // therefore ends as an error, although the accepted decisions stand.
  throw results.length
    ? new Error(`${results.length} of ${proposals.length} suggestions ${decision}. ${refusal.message}`)
    : refusal
}

/**
 * An error with an empty message falls back to the given text.
 */
const failure = (fallback: string) => (error: Error) => ({ title: error.message || fallback })

/** The assistant's drafts for one table, to approve or reject. Renders nothing while there are none. */
export function AiDraftsBanner({ targetTable, invalidates }: AiDraftsBannerProps) {
  const { data } = useQuery(draftsQuery(useStoreId(), targetTable))
  const { formatPrice } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  // A decision always outdates the proposals themselves, besides what the page names.
  const outdated = [['proposals'], ...invalidates]
  const approve = useStoreMutation({
    mutationFn: (storeId, proposals: AiActionProposal[]) =>
      decideAll(proposals, 'approved', (id) => approveProposal(id, storeId)),
    invalidates: outdated,
    // Runs only if every proposal was accepted, since `decideAll` throws otherwise. `others`
    // leaves out the first, hence the 1 added to the count.
    successToast: ([first, ...others]) => {
      if (others.length) return `${others.length + 1} suggestions approved.`
      if (first?.starts_on) return `Approved — it starts on ${formatStoreDate(first.starts_on, 'UTC')}.`
      return 'Approved — the item is now live.'
    },
    errorToast: failure('Could not approve this suggestion.'),
  })
  const reject = useStoreMutation({
    mutationFn: (storeId, proposals: AiActionProposal[]) =>
      decideAll(proposals, 'rejected', (id) => rejectProposal(id, storeId)),
    invalidates: outdated,
    errorToast: failure('Could not reject this suggestion.'),
  })
  // Takes the same array as approval does, so one dialog serves a single row and a whole group.
  // Nothing is sent unless the user confirms.
  const askToReject = async (proposals: AiActionProposal[]) => {
    const isOne = proposals.length === 1
    if (
      await confirm({
        title: isOne ? 'Reject suggestion?' : `Reject ${proposals.length} suggestions?`,
        message: `This dismisses the AI ${isOne ? 'suggestion' : 'suggestions'}.`,
        confirmLabel: 'Reject',
        tone: 'danger',
        undo: 'You can always ask again.',
      })
    )
      reject.mutate(proposals)
  }

  // Has to stay below the hooks, which must run in the same order on every render. It covers
  // loading as well as an empty list.
  if (!data?.proposals.length) return null
  const decisions = (proposals: AiActionProposal[]) => {
    // Compares the proposal objects themselves. While one row of a group is being decided, the
    // group's own buttons are busy too, and the other way round; unrelated entries stay usable.
    const isBusy = [approve.pendingInput, reject.pendingInput].some((busy) =>
      busy?.some((one) => proposals.includes(one)),
    )
    const isOne = proposals.length === 1
    // Those who may not approve still see the drafts, with this text in place of both buttons.
    if (!data.canApprove) return <p className="text-ink-soft text-xs">Needs approval permission</p>
    return (
      <div className="flex gap-1">
        <Button
          size="sm"
          data-deliberate
          icon={<Check />}
          busy={isBusy}
          onClick={() => approve.mutate(proposals)}
        >
          {isOne ? 'Approve' : `Approve all ${proposals.length}`}
        </Button>
        <IconButton
          size="sm"
          label={isOne ? 'Reject suggestion' : `Reject all ${proposals.length} suggestions`}
          icon={<X />}
          disabled={isBusy}
          onClick={() => askToReject(proposals)}
        />
      </div>
    )
  }
  // Serves both for a proposal that stands alone and for the members inside an opened group.
  const row = (proposal: AiActionProposal) => (
    <li key={proposal.id} className="flex flex-wrap items-center gap-3 py-3">
      <Description proposal={proposal} />
      {decisions([proposal])}
    </li>
  )
  return (
    <section aria-label="AI suggestions" className="rounded-xl border border-brand-200 bg-brand-50 px-4 pt-3">
      <h2 className="flex items-center gap-2 font-semibold text-brand-800 text-sm">
        <Sparkles aria-hidden="true" className="size-4" />
        {`${formatCount(data.proposals.length, 'AI suggestion')} awaiting your review`}
      </h2>
      <ul className="divide-y divide-brand-200">
        {grouped(data.proposals, formatPrice).map((group) => {
          // Groups are created with a member, so the check for `first` mainly satisfies the type.
          // A group of one is shown as a plain row, without anything to unfold.
          const [first] = group
          if (!first || group.length === 1) return group.map(row)
          return (
            <li key={first.id} className="flex flex-wrap items-start gap-3 py-3 text-sm">
              <details className="min-w-0 flex-1 basis-56">
                <summary className="cursor-pointer">
                  <strong className="font-semibold">
                    {group.length} × {first.detail?.(formatPrice).title}
                  </strong>
                </summary>
                <ul className="divide-y divide-brand-200">{group.map(row)}</ul>
              </details>
              {decisions(group)}
            </li>
          )
        })}
      </ul>
      {dialog}
    </section>
  )
}
