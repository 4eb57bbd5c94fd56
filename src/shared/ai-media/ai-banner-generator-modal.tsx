/*
 * Takes the user from choices, through a generating job, to picking one result for each size, and
 * hands the approved addresses back to the form. The run mutation starts the job, preselects
 * results and turns the review on; the approve mutation sends the picked indices and closes the
 * dialog. The body shows the first that applies of loading branding, running, reviewing and
 * choosing.
 */
import { useQuery } from '@tanstack/react-query'
import { ImageUp, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { getStoreBranding } from '@/foundation/store/store-service'
import { plural } from '@/foundation/text/plural'
import { BANNER_ASPECT_RATIOS } from '@/services/marketing/marketing-options'
import {
  aiMediaModelTier,
  approveAiMediaBanners,
  type BannerSlot,
  runAiMediaJob,
} from '@/services/media/ai-media-jobs'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { Spinner } from '@/ui/spinner'
import { Textarea } from '@/ui/textarea'
import { BANNER_CAPTIONS, BannerChoiceGrid } from './banner-choice-grid'
import {
  type BannerSubject,
  bannerPresetsOf,
  bannerTargetOf,
  brandingText,
  missingSizesNotice,
} from './banner-prompts'
import { AiMediaModeCard, Block, ChoiceButton, Working } from './media-controls'

/**
 * Sets the order of the checkboxes, the result grids and the indices sent for approval.
 */
const SLOTS: BannerSlot[] = ['desktop', 'mobile']

export interface BannerRequest extends BannerSubject {
  uploadedImageUrl?: string | null
  /** The form puts the addresses into its own fields; they are stored when it is saved. */
  onApproved: (banners: { desktopUrl?: string; mobileUrl?: string }) => void
}

interface Props extends BannerRequest {
  storeId: string
  ratios: Record<BannerSlot, string>
  onRatiosChange: (ratios: Record<BannerSlot, string>) => void
  onClose: () => void
}

export function AiBannerGeneratorModal(props: Props) {
  const { storeId, ratios, uploadedImageUrl, promotionName, onClose } = props
  const { target, noun } = bannerTargetOf(props)
  const presets = bannerPresetsOf(props)
  // Read once, on mount: an existing upload becomes the starting point, and the first preset fills
  // the prompt, which starts empty if there are no presets.
  const [choices, setChoices] = useState({
    fromUpload: Boolean(uploadedImageUrl),
    desktop: true,
    mobile: true,
    includeBranding: false,
    promptText: presets[0]?.prompt ?? '',
  })
  // Merges into the latest state, so two changes in a row do not undo one another.
  const change = (changes: Partial<typeof choices>) => setChoices((now) => ({ ...now, ...changes }))
  const [isReviewing, setIsReviewing] = useState(false)
  // For each size, the position of the picked image in the job's whole asset list, not among the
  // images of that size.
  const [chosen, setChosen] = useState<Partial<Record<BannerSlot, number>>>({})
  const { fromUpload, includeBranding, promptText } = choices
  // The checkboxes are not drawn during a run or a review, so when results arrive this still names
  // the sizes that were asked for.
  const slots = SLOTS.filter((slot) => choices[slot])
  // isPending ends on failure as well as on success, and without retries a failed lookup opens the
  // form sooner, just with no logo to include. A gcTime of 0 drops the answer once nothing uses
  // it, so a later opening can pick up a logo added in the meantime.
  const { data: branding, isPending: isLoading } = useQuery({
    queryKey: [storeId, 'branding', 'dark_bg'],
    queryFn: () => getStoreBranding(storeId, 'dark_bg'),
    gcTime: 0,
    retry: false,
  })

  // The error toast is off because the notice at the top of the dialog shows the error.
  const run = useAppMutation({
    async mutationFn() {
      // Truthy only if branding was ticked and a logo exists. It decides both the extra prompt
      // text and the reference image, so a store without a logo gets neither, even if it has a
      // brand colour.
      const logoUrl = includeBranding && branding?.logoUrl
      const mediaJob = await runAiMediaJob(
        {
          storeId,
          target,
          mode: fromUpload ? 'edit' : 'generate',
          sourceImageUrl: (fromUpload && uploadedImageUrl) || undefined,
          prompt: (promptText.trim() + (logoUrl ? brandingText(branding) : '')).trim(),
          referenceImageUrls: logoUrl ? [logoUrl] : [],
          outputType: 'image',
          modelTier: aiMediaModelTier('image', false),
          banner: { desktop: choices.desktop, mobile: choices.mobile, ratios },
        },
        'No banners were produced.',
      )
      // Gives -1 when the job made nothing for that size, which the two filters below rely on.
      const firstOf = (size: BannerSlot) => mediaJob.assets.findIndex(({ slot }) => slot === size)
      // Preselects the first image of each size and replaces the picks of an earlier run. With
      // assets for desktop, desktop and mobile, in that order, chosen becomes desktop 0 and mobile
      // 2. A size without an image gets no entry.
      setChosen(
        Object.fromEntries(slots.filter((slot) => firstOf(slot) >= 0).map((slot) => [slot, firstOf(slot)])),
      )
      // Reached only if the job succeeded, so an error leaves the user at the choices, with the
      // notice above them.
      setIsReviewing(true)
      // Sizes that were asked for but not produced travel with the result, for the notice.
      return { ...mediaJob, missing: slots.filter((slot) => firstOf(slot) < 0) }
    },
    errorToast: false,
  })
  // A size without a pick adds nothing: with both sizes wanted and only desktop 0 picked this is
  // [0], and as 1 is less than 2 the button to use the banners stays disabled. The ?? keeps index
  // 0, which || would drop.
  const assetIndices = slots.flatMap((slot) => chosen[slot] ?? [])
  // The job id comes from the button, which exists only while there are results to approve.
  const approve = useAppMutation({
    mutationFn: (jobId: string) =>
      approveAiMediaBanners({ storeId, jobId, assetIndices, bannerSlots: slots }),
    onSuccess(answer) {
      // Gives undefined for a size that has no public address in the answer, so the form must
      // accept either address being absent.
      const urlOf = (size: BannerSlot) =>
        answer?.banners?.find(({ slot, public_url }) => slot === size && public_url)?.public_url
      props.onApproved({ desktopUrl: urlOf('desktop'), mobileUrl: urlOf('mobile') })
      onClose()
    },
    successToast: { title: `Banners added to your ${noun}`, description: `Save the ${noun} to keep them.` },
    errorToast: (error) => ({
      title: 'Could not save banners',
      description: getErrorMessage(error, 'Error'),
    }),
  })

  // Start over only turns isReviewing off and run.data stays until the next run, so the flag, not
  // the data, decides whether the review shows.
  const results = isReviewing ? run.data : undefined
  // An error takes precedence over missing sizes. An empty missing list has length 0 and so gives
  // no notice.
  const notice = run.error
    ? getErrorMessage(run.error, 'Could not generate banners.')
    : run.data?.missing.length
      ? missingSizesNotice(run.data.missing)
      : null
  // Generate waits for the branding lookup and needs at least one size. It also needs a prompt,
  // unless an upload is the source, where the text is optional.
  const footer = results ? (
    <>
      <Button disabled={approve.isPending} onClick={() => setIsReviewing(false)}>
        Start over
      </Button>
      <Button
        variant="primary"
        busy={approve.isPending}
        disabled={assetIndices.length < slots.length}
        onClick={() => approve.mutate(results.jobId)}
      >
        {approve.isPending ? 'Saving…' : 'Use these banners'}
      </Button>
    </>
  ) : (
    <>
      <Button onClick={onClose}>Cancel</Button>
      <Button
        variant="primary"
        icon={<Sparkles />}
        disabled={isLoading || slots.length === 0 || !(fromUpload || promptText.trim())}
        onClick={() => run.mutate()}
      >
        Generate
      </Button>
    </>
  )

  // The footer is left out during a run, so a second job cannot be started from it. The dialog is
  // marked as guarded while a job runs or its results await a decision.
  return (
    <Dialog
      size="lg"
      title="Generate banner with AI"
      onClose={onClose}
      guarded={run.isPending || isReviewing}
      footer={run.isPending ? undefined : footer}
      bodyClassName="flex flex-col gap-5"
    >
      {notice && <Notice tone="warning">{notice}</Notice>}
      {isLoading ? (
        <Spinner className="mx-auto my-12" />
      ) : run.isPending ? (
        <Working title={`Designing your ${plural(slots.length, 'banner')}…`} />
      ) : results ? (
        slots.map((slot) => (
          <BannerChoiceGrid
            key={slot}
            slot={slot}
            ratio={ratios[slot]}
            assets={results.assets}
            chosen={chosen[slot]}
            onChoose={(index) => setChosen({ ...chosen, [slot]: index })}
          />
        ))
      ) : (
        <>
          <Block label="Where should the banner come from?">
            <div className="grid grid-cols-2 gap-2">
              <AiMediaModeCard
                active={!fromUpload}
                icon={<Sparkles />}
                title="From scratch"
                subtitle={`Describe the ${noun} and we'll design it.`}
                onClick={() => change({ fromUpload: false })}
              />
              <AiMediaModeCard
                active={fromUpload}
                disabled={!uploadedImageUrl}
                icon={<ImageUp />}
                title="From your upload"
                onClick={() => change({ fromUpload: true })}
                subtitle={
                  uploadedImageUrl
                    ? 'Optimize the image you uploaded into banner sizes.'
                    : 'Upload a banner first to use this.'
                }
              />
            </div>
            {fromUpload && uploadedImageUrl && (
              <img
                src={uploadedImageUrl}
                alt="Your upload"
                className="h-28 w-full rounded-lg bg-canvas object-contain"
              />
            )}
          </Block>
          <Block label="Which sizes & shape?">
            <div className="grid gap-3 sm:grid-cols-2">
              {SLOTS.map((slot) => (
                <div key={slot} className="flex flex-col gap-2">
                  <Checkbox
                    label={BANNER_CAPTIONS[slot]}
                    checked={choices[slot]}
                    onCheckedChange={(wants) => change({ [slot]: wants })}
                  />
                  {choices[slot] && (
                    <Select
                      aria-label={`Shape of the ${slot} banner`}
                      options={BANNER_ASPECT_RATIOS}
                      value={ratios[slot]}
                      onValueChange={(ratio) => props.onRatiosChange({ ...ratios, [slot]: ratio })}
                    />
                  )}
                </div>
              ))}
            </div>
            <p className="text-ink-faint text-xs">
              Desktop defaults to a wide hero strip; mobile to a taller shape. Change either above.
            </p>
          </Block>
          {!fromUpload && (
            <Block label="Start from a suggestion" note="— tap one, then tweak below">
              <div className="flex flex-wrap gap-2">
                {presets.map(({ id, label, prompt }) => (
                  <ChoiceButton
                    key={id}
                    active={prompt === promptText}
                    onClick={() => change({ promptText: prompt })}
                  >
                    {label}
                  </ChoiceButton>
                ))}
              </div>
            </Block>
          )}
          <Field label={fromUpload ? 'Anything to tweak? (optional)' : `Describe the ${noun}`}>
            <Textarea
              rows={3}
              value={promptText}
              onValueChange={(text) => change({ promptText: text })}
              placeholder={
                fromUpload
                  ? 'e.g. brighten it up, add more headroom for text'
                  : `e.g. Summer sale, up to 40% off, bright and cheerful${promotionName ? ` — "${promotionName}"` : ''}`
              }
            />
          </Field>
          <Checkbox
            label="Include my store logo & branding"
            checked={includeBranding}
            onCheckedChange={(include) => change({ includeBranding: include })}
            hint={`Adds your logo${branding?.themeColor ? ' and brand colour' : ''} to the banner for a branded look.`}
          />
          {includeBranding && !branding?.logoUrl && (
            <Notice tone="warning">
              No store logo uploaded yet. Add your logo in Settings → General first, then it can be included
              in your banners.
            </Notice>
          )}
          <p className="text-ink-faint text-xs">{`Please review the banners before publishing your ${noun}.`}</p>
        </>
      )}
    </Dialog>
  )
}
