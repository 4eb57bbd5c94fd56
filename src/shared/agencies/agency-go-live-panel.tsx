/*
 * Shows how ready an agency is to go live and lets an operator take it live. One readiness query
 * feeds the status badge, both checklists, the button and the warning, so they agree with one
 * another. Taking live runs from the confirm dialog to the service call and, if the service asks
 * for step-up, on to a code prompt and a second call with that code. The mutation names the
 * readiness query for invalidation, and a failure refetches it, so the lists follow the outcome.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useStepUpPrompt } from '@/foundation/auth/use-step-up-prompt'
import { showErrorToast } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import {
  type AgencyReadiness,
  AgencyStepUpRequiredError,
  agencyReadinessQuery,
  takeAgencyLive,
} from '@/services/agencies/agency-service'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Progress } from '@/ui/progress'
import { Skeleton } from '@/ui/skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ReadinessItemRow } from './readiness-item-row'

/**
 * Only these two statuses have a tone of their own. Looking up another one, such as provisioning,
 * gives undefined, and the badge then falls back to warning.
 */
const STATUS_TONES: Record<string, Tone> = { active: 'success', suspended: 'danger' }

/**
 * An item is drawn only if its category is blocking or recommended, since each list filters for
 * one of the two.
 */
function Checklist({ items, ready }: AgencyReadiness) {
  const required = items.filter(({ category }) => category === 'blocking')
  // Counts what has not failed, so an item that does not apply counts as done: with 3 passed, 1
  // not applicable and 1 failed, the bar says 4 of 5. With no required items the text says 0 of 0,
  // while the bar's max becomes 1 rather than 0.
  const passedCount = required.filter(({ status }) => status !== 'fail').length
  const list = (shown: typeof items) => (
    <ul className="mt-4 flex flex-col gap-3">
      {shown.map((item) => (
        <ReadinessItemRow key={item.key} item={item} />
      ))}
    </ul>
  )
  return (
    <div className="grid @2xl:grid-cols-2 gap-x-10 gap-y-6">
      <div>
        <Progress
          label="Required"
          value={passedCount}
          max={required.length || 1}
          detail={`${passedCount} of ${required.length} done`}
          className={ready ? 'font-medium [&_[role=progressbar]>div]:bg-success' : 'font-medium'}
        />
        {list(required)}
      </div>
      <div>
        <h3 className="font-medium text-ink text-sm">Recommended</h3>
        <p className="text-ink-faint text-xs">
          Not required to go live. Each one is something a merchant or a buyer would otherwise run into.
        </p>
        {list(items.filter(({ category }) => category === 'recommended'))}
      </div>
    </div>
  )
}

interface Props {
  agencyId: string
  /** For operators: offers "Take live". */
  canGoLive?: boolean
  /**
   * Also called when the agency turns out to be live already, but not when the step-up prompt ends
   * without a code.
   */
  onWentLive?: () => void
}

export function AgencyGoLivePanel({ agencyId, canGoLive = false, onWentLive }: Props) {
  const readiness = agencyReadinessQuery(agencyId)
  const query = useQuery(readiness)
  const { confirm, dialog: confirmDialog } = useConfirmDialog()
  const { promptStepUp, dialog: stepUpDialog } = useStepUpPrompt()

  const goLive = useAppMutation({
    mutationFn: () =>
      takeAgencyLive(agencyId).catch(async (error) => {
        // Any other error is thrown on, so that the mutation fails and the error toast gets it.
        if (!(error instanceof AgencyStepUpRequiredError)) throw error
        const request = {
          scope: error.scope,
          actionLabel: 'take this agency live',
          sender: 'super-admin-otp',
        }
        // Null means that no code was given. The mutation then succeeds with null, which gives
        // neither a success text nor a call to onWentLive. The second service call has no catch of
        // its own, so an error from it ends as an ordinary failure.
        const code = await promptStepUp(request)
        return code === null ? null : takeAgencyLive(agencyId, code)
      }),
    invalidates: [readiness.queryKey],
    successToast: (result) =>
      result !== null && (result.already_live ? 'This agency was already live' : 'Agency is live'),
    // Keeps only what follows the marker: "x not_ready: Logo missing" becomes "Logo missing" under
    // the title "Not ready yet". The s flag lets the match run across line breaks, and a message
    // without the marker is shown whole.
    errorToast: ({ message }) => ({
      title: message.includes('not_ready') ? 'Not ready yet' : 'Could not take this agency live',
      description: message.replace(/^.*not_ready:\s*/s, ''),
    }),
    onSuccess: (result) => result && onWentLive?.(),
    // A refusal can mean that the list on screen is out of date, so it is loaded again.
    onError: () => query.refetch(),
  })

  async function askToGoLive() {
    const isConfirmed = await confirm({
      title: 'Take this agency live?',
      message:
        'Merchants can be onboarded under its brand from that moment, and its branding starts serving on its own domains.',
      confirmLabel: 'Take live',
    })
    if (isConfirmed) goLive.mutate()
  }

  // By default refetch resolves with the error instead of rejecting, so the error has to be read
  // from the result; a try/catch would not see it.
  async function recheck() {
    const { error } = await query.refetch()
    if (error) showErrorToast(error, 'Could not load readiness')
  }

  return (
    <QueryState query={query} loading={<Skeleton className="h-72" />} errorTitle="Could not load readiness">
      {(report) => {
        const { status, ready, blocking_failed } = report
        // A suspended agency gets the button too, since only active rules it out. The button then
        // stays disabled until the report says ready.
        const isOffered = canGoLive && status !== 'active'
        return (
          <div className="@container flex flex-col gap-5">
            <div className="flex flex-wrap items-start justify-between gap-3">
              <div className="min-w-0 flex-1 basis-64">
                <h2 className="flex items-center gap-2 font-semibold text-ink">
                  Before going live
                  <StatusBadge tone={STATUS_TONES[status] ?? 'warning'}>
                    {status === 'provisioning' ? 'Setting up' : status}
                  </StatusBadge>
                </h2>
                <p className="mt-1 text-ink-soft text-sm">
                  {status === 'active'
                    ? 'This agency is live. The list below is what it was checked against, and anything still outstanding is worth closing.'
                    : 'Everything in the first list has to be in place before merchants can be onboarded. The second is not enforced, but each one is something a merchant will notice.'}
                </p>
              </div>
              <div className="flex gap-2">
                <Button icon={<RefreshCw />} busy={query.isFetching} onClick={recheck}>
                  Recheck
                </Button>
                {isOffered && (
                  <Button variant="primary" disabled={!ready} busy={goLive.isPending} onClick={askToGoLive}>
                    {goLive.isPending ? 'Taking live…' : 'Take live'}
                  </Button>
                )}
              </div>
            </div>
            <Checklist {...report} />
            {isOffered && !ready && (
              <Notice tone="warning">
                {`${formatCount(blocking_failed, 'required item is', 'required items are')} still outstanding, so this agency cannot be taken live yet. Most of them are the agency’s own to complete.`}
              </Notice>
            )}
            {confirmDialog}
            {stepUpDialog}
          </div>
        )
      }}
    </QueryState>
  )
}
