/*
 * Creates experiments from campaign drafts, lists those of a store and asks the service whether
 * one has a winner. The button component saves a draft's variants, while the card reads the list
 * and sends the check. The two meet only in the list query: each mutation invalidates it, so a new
 * or concluded experiment reaches the card through a refetch.
 */
import { useQuery } from '@tanstack/react-query'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Badge, StatusBadge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { type AdCampaignDraft, adsKey, adsQuery } from '../ads/ads-service'
import { GOOGLE } from './google-platform'

interface AdsExperiment {
  id: string
  name: string
  status: string
  /**
   * Compared with each variant's id to place the winner badge; null matches none of them.
   */
  winner_variant_id: string | null
  variants: { id: string; label: string; impressions: number; conversions: number }[]
}

/**
 * The fields can overlap, so describe reads them in order of precedence, with promoted ahead of
 * concluded.
 */
interface Conclusion {
  promoted?: boolean
  concluded?: boolean
  queued_for_approval?: boolean
  reason?: string
}

/**
 * A status without an entry, such as 'draft', gives an undefined tone and leaves the look to
 * StatusBadge.
 */
const TONES: Record<string, Tone> = { promoted: 'success', concluded: 'brand', running: 'warning' }
const invalidates = [adsKey(GOOGLE, 'list_experiments')]

/**
 * Turns the answer to a check into toast text, strongest outcome first. With concluded and
 * queued_for_approval both true it reports a winner whose pausing awaits approval; with only
 * reason 'min_sample_not_met' it reports too little traffic. An answer with no field set ends at
 * the last text, that no variant is far enough ahead.
 */
function describe({ promoted, concluded, queued_for_approval, reason }: Conclusion) {
  if (promoted) return { title: 'Winner promoted', description: 'The losing variants were paused.' }
  if (concluded) {
    const description = queued_for_approval
      ? 'Pausing the other variants is waiting for your approval.'
      : 'A winner was recorded.'
    return { title: 'Winner found', description }
  }
  const description =
    reason === 'min_sample_not_met'
      ? 'Not enough traffic yet to call a winner.'
      : 'No variant is ahead by enough to be sure yet.'
  return { title: 'Not conclusive yet', description }
}

export function RunAsExperiment({ draft: { campaign, variants } }: { draft: AdCampaignDraft }) {
  const retry = useRetryKey()
  // Has no id yet, because the id is requested with the serialized form of exactly this object. A
  // different name or set of variants therefore asks for a key with different text, and renew runs
  // only after a successful save.
  const experiment = { name: campaign.name, variants, min_sample: 100, confidence_target: 0.95 }
  const save = useStoreMutation({
    mutationFn: (storeId) =>
      GOOGLE.call({
        storeId,
        op: 'save_experiment',
        experiment: { id: retry.keyFor(JSON.stringify(experiment)), ...experiment },
      }),
    onSuccess: retry.renew,
    invalidates,
    successToast: { title: 'Experiment created', description: 'Its variants are saved and ready to run.' },
    errorToast: 'Could not create the experiment',
  })
  return (
    <div className="flex flex-wrap items-center gap-3 text-ink-soft">
      <Button busy={save.isPending} onClick={() => save.mutate()}>
        Run as experiment
      </Button>
      Keeps these {variants.length} versions so you can see which one performs best.
    </div>
  )
}

export function ExperimentsCard({ storeId }: { storeId: string }) {
  const { data } = useQuery(adsQuery<{ experiments: AdsExperiment[] }>(GOOGLE, storeId, 'list_experiments'))
  const check = useStoreMutation({
    // Takes the store from the prop, so the check goes to the same store the list was queried for,
    // and ignores the id the hook supplies.
    mutationFn: (_, experiment_id: string) =>
      GOOGLE.call<Conclusion>({ storeId, op: 'conclude_experiment', experiment_id, force: false }),
    invalidates,
    successToast: describe,
    errorToast: 'Could not conclude',
  })
  // Loading, a failed first load and an empty list all end here, so the card is absent rather than
  // showing a placeholder.
  if (!data?.experiments.length) return null
  // The view count is summed over the variants: 120 and 80 impressions show as 200. Only draft and
  // running rows offer the check, and comparing pendingInput with the row's id puts the busy state
  // on the clicked row alone.
  return (
    <Card
      title="Experiments"
      description="Each one runs your versions side by side and reports which is winning. A winner is only called once enough people have seen both and the difference is big enough to be real."
    >
      <ul className="divide-y divide-line text-sm">
        {data.experiments.map(({ id, name, status, winner_variant_id, variants }) => (
          <li key={id} className="flex flex-col gap-1.5 py-3">
            <div className="flex flex-wrap items-center gap-2">
              <div className="flex-1">
                <p className="font-medium">{name}</p>
                <p className="text-ink-soft">
                  {variants.length} versions ·{' '}
                  {variants.reduce((sum, { impressions }) => sum + impressions, 0).toLocaleString()} views so
                  far
                </p>
              </div>
              <StatusBadge tone={TONES[status]}>{status}</StatusBadge>
              {['draft', 'running'].includes(status) && (
                <Button size="sm" busy={check.pendingInput === id} onClick={() => check.mutate(id)}>
                  Check result
                </Button>
              )}
            </div>
            {variants.map((variant) => (
              <p key={variant.id} className="flex items-center gap-2">
                Version {variant.label}
                {variant.id === winner_variant_id && <Badge tone="success">winner</Badge>}
                <span className="ml-auto text-ink-soft tabular-nums">
                  {variant.impressions.toLocaleString()} views · {variant.conversions.toLocaleString()} sales
                </span>
              </p>
            ))}
          </li>
        ))}
      </ul>
    </Card>
  )
}
