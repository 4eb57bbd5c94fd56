/*
 * Runs an AI media job and then saves the results that the user keeps. A successful run fills
 * `kept` with positions in its `assets`, the caller may change them through `setKept`, and
 * `approve` must be given that same run's data for the positions to fit. Bulk runs differ
 * throughout: they send product ids, and approve by product instead of by position.
 */
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import {
  type AiMediaJob,
  type AiMediaTarget,
  approveAiMediaAssets,
  approveAiMediaBulk,
  runAiMediaJob,
} from '@/services/media/ai-media-jobs'
import { previewOf } from './ai-media-review-grid'
import { type AiMediaBulkCandidate, jobOptionsOf, type MediaChoices } from './media-choices'

const VIDEO_TIMEOUT_MS = 20 * 60_000

/** One job from its start to its approval. `candidates` is given in bulk only. */
export function useMediaRun(
  storeId: string,
  target: AiMediaTarget,
  candidates: readonly AiMediaBulkCandidate[] | undefined,
  onApproved: () => void,
) {
  const [kept, setKept] = useState<number[]>([])
  const [stitching, setStitching] = useState<string | null>(null)
  // `segment_index` counts from zero: 1 with three segments reads "segment 2 of 3". A missing
  // index counts as 0, and a plan of one segment shows nothing.
  const onTick = ({ usage_metadata: plan }: AiMediaJob) => {
    const total = plan?.plan_segments?.length ?? 0
    if (total > 1) setStitching(`Stitching segment ${(Number(plan?.segment_index) || 0) + 1} of ${total}…`)
  }

  const run = useAppMutation({
    async mutationFn(choices: MediaChoices) {
      // The last progress text outlives its run, so a new run clears it first.
      setStitching(null)
      // Only picked products count, and a name of mere spaces is no name.
      const nameless = candidates?.filter(({ id, name }) => choices.pickedIds.has(id) && !name.trim()).length
      if (nameless && choices.mode === 'generate') {
        throw new Error(
          `${formatCount(nameless, 'selected product has', 'selected products have')} no name — AI needs a product name to generate an image. Add a name in the product form, then try again.`,
        )
      }
      return runAiMediaJob(
        {
          storeId,
          target: candidates ? { bulk_product_ids: [...choices.pickedIds] } : target,
          ...jobOptionsOf(choices, Boolean(candidates)),
        },
        'No media was produced.',
        choices.outputType === 'video' ? { timeoutMs: VIDEO_TIMEOUT_MS, onTick } : {},
      )
    },
    // Preselects what can be approved. Positions stay those of the full list: if the second of
    // three has no preview, `kept` is [0, 2].
    onSuccess: ({ assets }) =>
      setKept(
        assets.flatMap((asset, index) =>
          previewOf(asset) && (!candidates || asset.product_id) ? index : [],
        ),
      ),
    errorToast: false,
  })

  const approve = useAppMutation({
    async mutationFn({ jobId, assets }: NonNullable<typeof run.data>) {
      // Assets without a product drop out here, so the returned count can be smaller than `kept`.
      const approvals = kept
        .flatMap((index) => assets[index]?.product_id ?? [])
        .map((product_id) => ({ product_id, candidate_index: 0, primary: false }))
      if (candidates) await approveAiMediaBulk({ storeId, jobId, approvals })
      else await approveAiMediaAssets({ storeId, jobId, assetIndices: kept, target })
      return candidates ? approvals.length : kept.length
    },
    onSuccess: () => onApproved(),
    errorToast: (error) => ({ title: 'Could not save media', description: getErrorMessage(error, 'Error') }),
  })

  return { run, approve, kept, setKept, stitching }
}
