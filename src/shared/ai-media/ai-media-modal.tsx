/*
 * Takes a merchant from configuring AI media, through a run, to choosing and adding the results.
 * The outer component only decides the key under which `MediaDialog` mounts; the choices live
 * inside `MediaDialog`, so a new key starts it afresh. `useMediaRun` supplies two mutations that
 * move the dialog on: `run` takes the choices and yields assets, then `approve` takes that result.
 * `step` reads their status and returns the body and footer for the moment. Reference uploads go
 * on beside this and append to the same choices.
 */
import { CircleCheck, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import type { AiMediaMode, AiMediaTarget } from '@/services/media/ai-media-jobs'
import { type UploadTarget, uploadViaPresignedUrl } from '@/services/media/uploads'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { toastError } from '@/ui/toast'
import { AiMediaConfigurePanel } from './ai-media-configure-panel'
import { AiMediaReviewGrid } from './ai-media-review-grid'
import {
  type AiMediaBulkCandidate,
  type AiMediaSourceImage,
  initialChoices,
  type MediaChoices,
  referenceMaximum,
  usesReferences,
} from './media-choices'
import { Working } from './media-controls'
import { OwnMediaKeyButton } from './own-media-key-button'
import { useMediaRun } from './use-media-run'

export interface AiMediaModalProps {
  onClose: () => void
  storeId: string
  target: AiMediaTarget
  sourceImages?: readonly AiMediaSourceImage[]
  bulkCandidates?: readonly AiMediaBulkCandidate[]
  /**
   * Used for a bulk target only; a single target starts in generate mode whatever is passed here.
   */
  bulkMode?: AiMediaMode
  onApproved: () => void
  title?: string
  categoryName?: string
}

/** Makes or cleans up media for a product, a variant, a promotion or many products. Mount it only while it is open. */
export function AiMediaModal(props: AiMediaModalProps) {
  const { storeId, bulkMode, sourceImages = [], categoryName } = props
  // Joins the inputs that prefill the first step, so a change in one of them before a run remounts
  // the dialog with fresh defaults. Of the images, just their number and the first URL count:
  // swapping the second and third changes nothing.
  const subject = [storeId, bulkMode, sourceImages.length, sourceImages[0]?.url, categoryName].join()
  // What is added changes the product's pictures, and must not bring back the first step in place of the last.
  const [started, setStarted] = useState<string | null>(null)
  // `onStart` stores the subject that is already the key, so pressing Generate does not remount
  // the dialog and lose its choices. From then on the key is frozen, and `started ?? subject`
  // keeps that first value through later runs.
  return <MediaDialog key={started ?? subject} {...props} onStart={() => setStarted(started ?? subject)} />
}

/**
 * Picks where a reference image is stored, from the most specific id down: a target with both a
 * variant and a product id uploads to the variant. A target with none of the three, such as a bulk
 * one, falls through to the reference scope owned by the store.
 */
function uploadTargetOf(
  storeId: string,
  { variant_id, product_id, promotion_id }: AiMediaTarget,
): UploadTarget {
  if (variant_id) return { storeId, variantId: variant_id }
  if (product_id) return { storeId, productId: product_id }
  return promotion_id
    ? { storeId, promotionId: promotion_id }
    : { scope: 'ai-media-reference', ownerId: storeId }
}

function MediaDialog({
  onClose,
  storeId,
  target,
  sourceImages = [],
  bulkCandidates = [],
  bulkMode = 'edit',
  onApproved,
  title,
  categoryName,
  onStart,
}: AiMediaModalProps & { onStart: () => void }) {
  // Tests for the key, not its value, so a target with an empty id list still counts as bulk.
  const isBulk = 'bulk_product_ids' in target
  const candidates = isBulk ? bulkCandidates : undefined
  const isPromotion = !isBulk && Boolean(target.promotion_id)
  // The initializer runs once per mount. Later changes to the props do not reach these choices
  // except through the new key set by `AiMediaModal`.
  const [choices, setChoices] = useState(() =>
    initialChoices(isBulk ? bulkMode : null, sourceImages[0]?.url ?? '', categoryName),
  )
  // Merges into the latest state instead of the rendered `choices`, so an edit made while an
  // upload finishes does not drop the URL that upload added.
  const change = (changes: Partial<MediaChoices>) => setChoices((now) => ({ ...now, ...changes }))
  // `kept` holds indices into `run.data.assets`, not asset ids, so it has meaning only together
  // with that run's result.
  const { run, approve, kept, setKept, stitching } = useMediaRun(storeId, target, candidates, onApproved)

  const upload = useAppMutation({
    async mutationFn(files: File[]) {
      // With a maximum of 2 and one reference held, `free` is 1, so of three picked files the
      // first is uploaded. The floor at 0 matters because `slice(0, -1)` would take every file but
      // the last, not none; two references kept after a switch from video to image would give that
      // -1.
      const free = Math.max(0, referenceMaximum(choices) - choices.referenceUrls.length)
      for (const file of files.slice(0, free)) {
        // Files go up one at a time, which keeps the references in the order they were picked. The
        // rejection handler sits inside the loop, so a failed file shows a toast and the next one
        // is still tried. The limit is checked again against the latest state, since the output
        // type may have changed during the upload.
        await uploadViaPresignedUrl(file, uploadTargetOf(storeId, target)).then(
          ({ publicUrl }) =>
            setChoices((now) =>
              now.referenceUrls.length < referenceMaximum(now)
                ? { ...now, referenceUrls: [...now.referenceUrls, publicUrl] }
                : now,
            ),
          (error) =>
            toastError('Upload failed', getErrorMessage(error, 'Could not upload the reference image.')),
        )
      }
    },
  })

  const isVideo = choices.outputType === 'video'
  const noun = isPromotion ? 'promotion' : 'product'
  const pickedCount = formatCount(choices.pickedIds.size, 'product')

  // The order of the checks matters: `run` stays successful after approval, so `approve` must be
  // tested first or the closing message would never show. When no check matches, which includes a
  // failed run, the configure step appears with the choices intact and the error above them.
  function step() {
    if (approve.isSuccess) {
      return {
        body: (
          <EmptyState
            icon={<CircleCheck className="text-success" />}
            title={`${formatCount(approve.data, choices.outputType)} added to your ${noun}.`}
            description="They're live everywhere your media appears."
          />
        ),
        footer: (
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        ),
      }
    }
    // Start over resets `run`, which leads back to the configure step with the earlier choices. It
    // is disabled during saving, so the result being approved is not reset from here.
    if (run.isSuccess) {
      return {
        body: (
          <>
            <p className="text-ink-soft text-sm">
              Pick the ones you want to keep. Nothing is saved until you add them. You set which image is the
              main thumbnail afterwards, in Media & Assets.
            </p>
            <AiMediaReviewGrid
              assets={run.data.assets}
              selected={kept}
              setSelected={setKept}
              nameFor={(productId) => candidates?.find(({ id }) => id === productId)?.name}
            />
          </>
        ),
        footer: (
          <>
            <Button disabled={approve.isPending} onClick={run.reset}>
              Start over
            </Button>
            <Button
              variant="primary"
              busy={approve.isPending}
              disabled={kept.length === 0}
              onClick={() => approve.mutate(run.data)}
            >
              {approve.isPending ? 'Saving…' : `Add ${kept.length} to ${noun}`}
            </Button>
          </>
        ),
      }
    }
    // Returns no footer, so this step offers no button of its own while the run is going.
    if (run.isPending) {
      return {
        body: (
          <Working
            title={`Creating your ${isVideo ? 'video' : 'images'}${isBulk ? ` for ${pickedCount}` : ''}…`}
          >
            {stitching && <p>{stitching}</p>}
            <p>{`This can take a little while${isVideo ? ' — longer videos are built in a few passes' : ''} — please don't close this window until your ${isVideo ? 'video is' : 'images are'} ready to review.`}</p>
          </Working>
        ),
      }
    }
    // Consent blocks Generate only when references would really be sent. Images left over from
    // generate mode do not hold up an edit, because `usesReferences` is false there.
    const lacksConsent =
      usesReferences(choices, isBulk) && choices.referenceUrls.length > 0 && !choices.personConsent
    const lacksPicks = isBulk && choices.pickedIds.size === 0
    const verb = choices.mode === 'edit' ? 'Clean up' : 'Generate images for'
    return {
      body: (
        <>
          {run.error && (
            <Notice tone="warning">{getErrorMessage(run.error, 'Could not generate media.')}</Notice>
          )}
          <AiMediaConfigurePanel
            {...{ choices, change, candidates, isPromotion, sourceImages, categoryName }}
            refUploading={upload.isPending}
            addReferenceFiles={upload.mutate}
          />
          <OwnMediaKeyButton />
        </>
      ),
      footer: (
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            icon={<Sparkles />}
            disabled={lacksConsent || lacksPicks}
            onClick={() => {
              // Must be called along with the run: it freezes the key, so a later change to the
              // source images cannot remount the dialog and discard the results.
              onStart()
              run.mutate(choices)
            }}
            title={lacksPicks ? `Pick at least one product to ${verb.toLowerCase()}.` : undefined}
          >
            {!isBulk
              ? 'Generate'
              : lacksPicks
                ? `${choices.mode === 'edit' ? 'Clean up' : 'Generate'} — pick products`
                : `${verb} ${pickedCount}`}
          </Button>
        </>
      ),
    }
  }

  // The dialog is guarded during a run and while results wait for approval, and released once
  // `approve` succeeds, when nothing is left to lose.
  const { body, footer } = step()
  return (
    <Dialog
      size="lg"
      title={title ?? (isBulk ? 'Generate / clean up media' : 'Generate / edit media')}
      onClose={onClose}
      guarded={run.isPending || (run.isSuccess && !approve.isSuccess)}
      footer={footer}
      bodyClassName="flex flex-col gap-5"
    >
      {body}
    </Dialog>
  )
}
