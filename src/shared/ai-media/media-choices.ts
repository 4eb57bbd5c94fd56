/*
 * Defines the choices of the configure step, their starting values and their translation into a
 * job request. `presetsOf` maps mode and output to one preset list and the field that remembers
 * its pick; `prefilled` uses that to set the field and the prompt together. `jobOptionsOf` finally
 * keeps just the options that apply, so choices left from another mode stay in state but are not
 * sent.
 */
import {
  type AiMediaJobRequest,
  type AiMediaMode,
  type AiMediaOutput,
  aiMediaModelTier,
} from '@/services/media/ai-media-jobs'
import {
  type AiMediaPreset,
  getImageStylesForCategory,
  getVideoStylesForCategory,
  IMAGE_EDIT_PRESETS,
  MEDIA_PRODUCT_PLACEHOLDER,
} from '@/services/media/media-presets'

export interface AiMediaSourceImage {
  url: string
  label?: string
}

export interface AiMediaBulkCandidate {
  id: string
  name: string
  thumbnail: string
}

/** What the merchant sets in the configure step. */
export interface MediaChoices {
  mode: AiMediaMode
  sourceUrl: string
  /**
   * This, `videoScript` and `editPreset` each hold a preset id, one per list, so switching mode or
   * output does not overwrite the pick made in another list.
   */
  style: string
  videoScript: string
  editPreset: string
  prompt: string
  outputType: AiMediaOutput
  premium: boolean
  count: number
  videoSeconds: number
  videoVoice: boolean
  referenceUrls: string[]
  /**
   * Gates the Generate button in the modal; it is not part of the job options.
   */
  personConsent: boolean
  pickedIds: ReadonlySet<string>
  search: string
}

/** The presets that fit the mode and output, and the choice that names one of them. */
export function presetsOf(
  { mode, outputType }: MediaChoices,
  categoryName: string | undefined,
): { field: 'editPreset' | 'videoScript' | 'style'; presets: readonly AiMediaPreset[] } {
  // Edit mode is tested first, so it uses the edit presets whatever the output type.
  if (mode === 'edit') return { field: 'editPreset', presets: IMAGE_EDIT_PRESETS }
  if (outputType === 'video')
    return { field: 'videoScript', presets: getVideoStylesForCategory(categoryName) }
  return { field: 'style', presets: getImageStylesForCategory(categoryName) }
}

/** With the prompt of the chosen preset, or of the list's first. */
export function prefilled(choices: MediaChoices, categoryName: string | undefined): MediaChoices {
  const { field, presets } = presetsOf(choices, categoryName)
  // An id that is blank or not in the current list falls back to the first preset, for instance
  // when the category offers other styles.
  const preset = presets.find(({ id }) => id === choices[field]) ?? presets[0]
  // With no presets to choose from, the choices come back untouched, prompt included.
  if (!preset) return choices
  // Replaces the present prompt, so text the merchant typed is lost when this is applied. The
  // placeholder becomes the plain word "product" throughout.
  return {
    ...choices,
    [field]: preset.id,
    prompt: preset.prompt.replaceAll(MEDIA_PRODUCT_PLACEHOLDER, 'product'),
  }
}

/**
 * A null `bulkMode` means a single target, which starts in generate mode with the first image
 * style. Bulk generation asks for `studio` and gets the first style if the category's list lacks
 * it.
 */
export const initialChoices = (
  bulkMode: AiMediaMode | null,
  sourceUrl: string,
  categoryName: string | undefined,
) =>
  prefilled(
    {
      mode: bulkMode ?? 'generate',
      sourceUrl,
      style: bulkMode === 'generate' ? 'studio' : '',
      videoScript: '',
      editPreset: '',
      prompt: '',
      outputType: 'image',
      premium: false,
      count: 4,
      videoSeconds: 8,
      videoVoice: false,
      referenceUrls: [],
      personConsent: false,
      pickedIds: new Set(),
      search: '',
    },
    categoryName,
  )

/** A video is made from up to three pictures, and the product's photo is one of them. */
export const referenceMaximum = ({ outputType }: MediaChoices) => (outputType === 'video' ? 2 : 1)

/**
 * Shared by the consent check in the modal and by `jobOptionsOf`, so consent is asked for exactly
 * when the references would be sent.
 */
export const usesReferences = ({ mode }: MediaChoices, isBulk: boolean) => mode === 'generate' && !isBulk

export function jobOptionsOf(
  choices: MediaChoices,
  isBulk: boolean,
): Omit<AiMediaJobRequest, 'storeId' | 'target'> {
  const { mode, outputType } = choices
  const isVideo = outputType === 'video'
  // Spreading `false` adds nothing, which is how options that don't apply are left out. A single
  // generated image sends style, count and references; a bulk image edit sends the edit preset and
  // no count. For a generated video neither the style nor the script id is sent: the script's text
  // travels in `prompt`.
  return {
    mode,
    outputType,
    modelTier: aiMediaModelTier(outputType, choices.premium),
    sourceImageUrl: choices.sourceUrl,
    prompt: choices.prompt.trim(),
    ...(mode === 'edit' ? { editPreset: choices.editPreset } : !isVideo && { style: choices.style }),
    ...(isVideo
      ? { durationSeconds: choices.videoSeconds, videoVoice: choices.videoVoice }
      : !isBulk && { count: choices.count }),
    ...(usesReferences(choices, isBulk) && { referenceImageUrls: choices.referenceUrls }),
  }
}
