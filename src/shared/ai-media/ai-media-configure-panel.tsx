/*
 * Draws the choices for AI-made media, from mode and source photo to preset, prompt and output. It
 * keeps no state: the controls read choices and report through change, both supplied by the
 * parent. Mode, output type and preset go through choose, so that prefilled can work on the result
 * first, while plain values such as the prompt or the count go straight to change. Bulk,
 * promotion, edit and video each hide controls that do not apply to them.
 */
import { Clapperboard, Images, Sparkles, Wand2 } from 'lucide-react'
import { formatCount } from '@/foundation/text/plural'
import { VIDEO_SCRIPT_GUIDE } from '@/services/media/media-presets'
import { Checkbox } from '@/ui/checkbox'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { AiMediaProductPicker } from './ai-media-product-picker'
import { AiMediaReferences, type AiMediaReferencesProps } from './ai-media-references'
import {
  type AiMediaBulkCandidate,
  type AiMediaSourceImage,
  type MediaChoices,
  prefilled,
  presetsOf,
  usesReferences,
} from './media-choices'
import { AiMediaModeCard, Block, ChoiceButton } from './media-controls'

/**
 * Values are text because the selects work with strings, and their handlers turn them back with
 * Number. An amount of 4 gets the value "4", which is what String(choices.count) is matched
 * against.
 */
const optionsOf = (amounts: number[], noun: string) =>
  amounts.map((amount) => ({ value: String(amount), label: formatCount(amount, noun) }))
const COUNTS = optionsOf([1, 2, 4, 6], 'image')
const LENGTHS = optionsOf([8, 15, 22, 30], 'second')
/**
 * Keyed by the field name that presetsOf returns, so a further preset field would need a label
 * here too.
 */
const PRESET_LABELS = {
  editPreset: 'Start from a clean-up',
  videoScript: 'Start from a scene / script',
  style: 'Start from a style',
}

/**
 * choices and change come in through the references props, which is also why the panel can spread
 * all its props into AiMediaReferences.
 */
interface Props extends AiMediaReferencesProps {
  /** Given in bulk only. */
  candidates?: readonly AiMediaBulkCandidate[]
  /**
   * Hides the choice between generating and editing, as bulk does, but leaves the output choices
   * in place.
   */
  isPromotion: boolean
  /**
   * May be empty: the photo picker is then left out and the video button is disabled.
   */
  sourceImages: readonly AiMediaSourceImage[]
  /**
   * Used only for presetsOf and prefilled; undefined is passed on to them as it is.
   */
  categoryName: string | undefined
}

export function AiMediaConfigurePanel(props: Props) {
  const { choices, change, candidates, isPromotion, sourceImages, categoryName } = props
  // Tests for undefined and not for length, so an empty candidate list still counts as bulk.
  const isBulk = candidates !== undefined
  const isEdit = choices.mode === 'edit'
  const isVideo = choices.outputType === 'video'
  // 8 seconds itself is not long. A video of 8 gets the plain voice-over hint and no script tips,
  // while one of 15 gets the hint about stitched scenes and the tips.
  const isLong = choices.videoSeconds > 8
  const hasSource = sourceImages.length > 0
  // field names the choice that the preset buttons work on: choices[field] tells which one is
  // active, and a tap writes the preset's id to that same field.
  const { field, presets } = presetsOf(choices, categoryName)
  // Gives prefilled the complete choices with the changes already in, not the changes alone. The
  // prompt box calls change directly instead, as choose would run prefilled over the text at every
  // keystroke.
  const choose = (changes: Partial<MediaChoices>) =>
    change(prefilled({ ...choices, ...changes }, categoryName))

  // Switching to edit also sets the output to image, because the output block is not drawn in edit
  // mode and a leftover video choice could not be undone there. The image count is offered only
  // when generating images outside bulk, whereas the premium box shows for images in both modes.
  // Photo buttons are keyed and compared by address, so source images need distinct addresses to
  // be told apart.
  return (
    <>
      {isBulk && (
        <>
          <Notice>
            {isEdit ? (
              <>
                This cleans up <b>only the primary image</b> of each product you pick below — replacing its
                background. Other product images and any videos are left untouched.
              </>
            ) : (
              <>
                Generates a <b>new primary image</b> for each product you pick below (these have none yet),
                from the product's name & details. Nothing is saved until you review & approve.
              </>
            )}
          </Notice>
          <AiMediaProductPicker {...{ candidates, choices, change }} />
        </>
      )}
      {!isBulk && !isPromotion && (
        <Block label="What do you want to do?">
          <div className="grid grid-cols-2 gap-2">
            <AiMediaModeCard
              active={!isEdit}
              icon={<Sparkles />}
              title="Generate"
              subtitle="Create new lifestyle / scene imagery from the product photo."
              onClick={() => choose({ mode: 'generate' })}
            />
            <AiMediaModeCard
              active={isEdit}
              icon={<Wand2 />}
              title="Edit / clean"
              subtitle="Tidy the existing photo — clean background, remove clutter, even lighting."
              onClick={() => choose({ mode: 'edit', outputType: 'image' })}
            />
          </div>
        </Block>
      )}
      {!isBulk && hasSource && (
        <Block label={isEdit ? 'Photo to clean up' : 'Start from this photo'}>
          <div className="flex flex-wrap gap-2">
            {sourceImages.map(({ url, label }) => (
              <ChoiceButton
                key={url}
                title={label}
                active={url === choices.sourceUrl}
                className="border-2 p-0.5"
                onClick={() => change({ sourceUrl: url })}
              >
                <img src={url} alt={label || 'Source'} className="size-16 rounded-md object-cover" />
              </ChoiceButton>
            ))}
          </div>
        </Block>
      )}
      {usesReferences(choices, isBulk) && <AiMediaReferences {...props} />}
      <Block
        label={PRESET_LABELS[field]}
        note={`— tap one, then shape the ${isVideo ? 'scene & script' : 'wording'} below`}
      >
        <div className="flex flex-wrap gap-2">
          {presets.map(({ id, label }) => (
            <ChoiceButton key={id} active={id === choices[field]} onClick={() => choose({ [field]: id })}>
              {label}
            </ChoiceButton>
          ))}
        </div>
      </Block>
      <Field
        label={
          <>
            Prompt{' '}
            <span className="font-normal text-ink-faint">
              (edit to taste — this is what we generate from)
            </span>
          </>
        }
      >
        <Textarea
          rows={4}
          value={choices.prompt}
          onValueChange={(prompt) => change({ prompt })}
          placeholder={`Tap a ${isEdit ? 'clean-up' : 'style'} above to prefill this, then tweak it.`}
        />
      </Field>
      {!isEdit && !isBulk && (
        <div className="grid gap-4 sm:grid-cols-2">
          <Block label="Output">
            <div className="flex gap-2">
              <ChoiceButton active={!isVideo} onClick={() => choose({ outputType: 'image' })}>
                <Images />
                Images
              </ChoiceButton>
              <ChoiceButton
                active={isVideo}
                disabled={!hasSource}
                onClick={() => choose({ outputType: 'video' })}
                title={
                  hasSource
                    ? undefined
                    : 'Add a product image first — a product needs a primary image before you can generate a video for it.'
                }
              >
                <Clapperboard />
                Short video
              </ChoiceButton>
            </div>
            {!hasSource && (
              <p className="text-ink-faint text-xs">Generate or add a product image first to unlock video.</p>
            )}
          </Block>
          {isVideo ? (
            <div className="flex flex-col gap-3">
              <Field label="Length" hint="Clips longer than 8s are stitched together automatically.">
                <Select
                  options={LENGTHS}
                  value={String(choices.videoSeconds)}
                  onValueChange={(seconds) => change({ videoSeconds: Number(seconds) })}
                />
              </Field>
              <Checkbox
                label="Add a spoken voice-over"
                checked={choices.videoVoice}
                onCheckedChange={(videoVoice) => change({ videoVoice })}
                hint={
                  isLong
                    ? 'Off (recommended for longer clips): background music + ambient sound. On: a spoken voice, which can vary between stitched scenes.'
                    : 'Off: background music + ambient sound. On: a spoken English voice-over.'
                }
              />
            </div>
          ) : (
            <Field label="How many">
              <Select
                options={COUNTS}
                value={String(choices.count)}
                onValueChange={(count) => change({ count: Number(count) })}
              />
            </Field>
          )}
        </div>
      )}
      {!isVideo && (
        <Checkbox
          label="Premium quality, for higher-fidelity hero shots"
          checked={choices.premium}
          onCheckedChange={(premium) => change({ premium })}
        />
      )}
      {isVideo && isLong && (
        <details className="text-ink-soft text-sm">
          <summary className="focus-ring cursor-pointer font-medium text-ink">{`${VIDEO_SCRIPT_GUIDE.title} — tips`}</summary>
          <p className="mt-2">{VIDEO_SCRIPT_GUIDE.intro}</p>
          <ul className="my-2 list-disc pl-5">
            {VIDEO_SCRIPT_GUIDE.beats.map((beat) => (
              <li key={beat}>{beat}</li>
            ))}
          </ul>
          <p className="rounded-lg border border-line p-3">{VIDEO_SCRIPT_GUIDE.example}</p>
        </details>
      )}
      {!isEdit && (
        <p className="text-ink-faint text-xs">
          Any people in generated imagery are AI-created and not real customers or endorsers. Generated media
          is based only on your product — please review it before it goes live.
        </p>
      )}
    </>
  )
}
