/*
 * Holds the general presets for generated pictures, clips and photo edits, and fits the first two
 * to a product's category. A category name is turned into a family, the family's entry supplies an
 * order and replacement prompts, and `mergeStylePresets` combines these with the general list. The
 * result has the same presets as that list, with nothing lost or added, whatever the order says.
 * The edit presets and the script guide don't depend on the category.
 */
import { CATEGORY_MEDIA_PRESET_OVERRIDES } from '@/services/media/media-presets-by-family'
import { getCategoryFamily } from '@/services/taxonomy/specification-families'

/** A starting point for a generated picture or clip: the label is chosen, the prompt goes to the generator. */
export interface AiMediaPreset {
  /** Known to the backend as the style. */
  id: string
  /**
   * A family can't change this: merging replaces the prompt alone, so a choice reads the same in
   * every category.
   */
  label: string
  /**
   * Image prompts speak of "this exact product", whereas video prompts contain
   * `MEDIA_PRODUCT_PLACEHOLDER`, which still stands in the text that the functions below return.
   */
  prompt: string
}

/** The placeholder for the product's name in video prompts. */
export const MEDIA_PRODUCT_PLACEHOLDER = '{product}'

/**
 * The order matters: it is what a category without overrides gets, and it decides how presets that
 * a family's order leaves out follow each other. The ids are the keys of `styles` and `styleOrder`
 * in the table of families, so renaming one here silently cuts it off from its wording and its
 * place there.
 */
export const AI_IMAGE_STYLE_PRESETS: readonly AiMediaPreset[] = [
  {
    id: 'on_a_model',
    label: 'On a model / worn',
    prompt:
      'A candid editorial photo of this exact product worn or used naturally by a real, relatable person with authentic skin texture and a realistic fit. Soft natural light, shot on a fast prime lens with a softly blurred background. Keep the product exactly unchanged: same colour, shape, texture, branding and details.',
  },
  {
    id: 'lifestyle_scene',
    label: 'In a lifestyle scene',
    prompt:
      'A natural lifestyle photo of this exact product in a real, lived-in setting where it would genuinely be used. Soft daylight, a candid feel, true-to-life scale and honest materials. Keep the product exactly unchanged: same colour, shape, texture, branding and details.',
  },
  {
    id: 'staged_room',
    label: 'Staged in a room',
    prompt:
      'This exact product staged in a beautifully but realistically designed room that suits it. Natural window light, true-to-life scale, believable reflections and soft shadows. Keep the product exactly unchanged: same colour, shape, texture, branding and details.',
  },
  {
    id: 'studio',
    label: 'Clean studio shot',
    prompt:
      'A clean, professional studio photo of this exact product, centred on a seamless light-grey background. Soft, even key light with a subtle natural shadow and crisp, real textures. Keep the product exactly unchanged: same colour, shape, texture, branding and details.',
  },
  {
    id: 'flat_lay',
    label: 'Flat lay',
    prompt:
      'A styled top-down flat lay of this exact product with a few complementary props on a neutral surface. Even, soft light, tidy spacing and true-to-life scale. Keep the product exactly unchanged: same colour, shape, texture, branding and details.',
  },
  {
    id: 'outdoor',
    label: 'Outdoors / natural light',
    prompt:
      'This exact product outdoors in a fitting real-world setting, in flattering golden natural light. Shallow depth of field, real textures and honest shadows. Keep the product exactly unchanged: same colour, shape, texture, branding and details.',
  },
]

/**
 * The ids match the keys of `video` and `videoOrder` in the table of families. Each prompt says
 * `the {product}`, which the tests require of these and of every replacement.
 */
export const AI_VIDEO_SCENE_PRESETS: readonly AiMediaPreset[] = [
  {
    id: 'product_hero',
    label: 'Product hero (no people)',
    prompt:
      'A product-only video of the {product}: the camera slowly pushes in and gently orbits it on a clean surface under soft directional light, with real textures and no people. Keep the product exactly unchanged: same colour, shape, branding and details.',
  },
  {
    id: 'lifestyle_scene',
    label: 'In a natural lifestyle scene',
    prompt:
      'A candid scene with the {product} in a real setting where it belongs, in soft natural light; the camera drifts through the space and settles on it. Keep the product exactly unchanged: same colour, shape, branding and details.',
  },
  {
    id: 'unbox_reveal',
    label: 'Unbox & reveal',
    prompt:
      'A close-up sequence: hands open the packaging, lift out the {product} and turn it slowly to show its details, ending on a steady hero shot in soft light. Keep the product exactly unchanged: same colour, shape, branding and details.',
  },
  {
    id: 'in_use',
    label: 'Someone using it',
    prompt:
      'A real, relatable person uses, applies or demonstrates the {product} in a fitting setting, with natural movement and authentic skin texture; the clip settles on the visible result. Keep the product exactly unchanged: same colour, shape, branding and details.',
  },
]

/** The edits offered for an existing photo. The first one is the default. */
export const IMAGE_EDIT_PRESETS: readonly AiMediaPreset[] = [
  {
    id: 'white_plp_background',
    label: 'White / light-grey background (for product lists)',
    prompt:
      'Replace only the background with a clean, seamless white / light-grey studio backdrop for a product-list thumbnail. Keep the product EXACTLY as-is — same colour, shape, texture, branding and proportions — soft even lighting and a subtle natural shadow.',
  },
  {
    id: 'remove_clutter',
    label: 'Remove background clutter',
    prompt:
      'Remove the background clutter and distractions behind the product, leaving a clean neutral backdrop. Do not alter the product itself in any way — keep it exactly as-is.',
  },
  {
    id: 'even_lighting',
    label: 'Even out the lighting',
    prompt:
      'Even out the lighting and remove harsh shadows/glare so the product is clearly and evenly lit. Keep the product exactly as-is; only correct the lighting.',
  },
  {
    id: 'straighten',
    label: 'Straighten & re-centre',
    prompt:
      'Straighten and re-centre the product in frame with a small even margin. Keep the product exactly as-is — do not change its colour, shape, or details.',
  },
]

/** Shown beside the prompt of clips that are stitched from several scenes. */
export const VIDEO_SCRIPT_GUIDE = {
  title: 'Scripting a great 15s+ video',
  intro:
    'Longer clips are built by stitching 8-second scenes. Describe what the camera sees scene-by-scene so the action carries all the way through — and describe the VISUALS, not the audio (the voice-over toggle controls sound). Only mention what someone says if you turn voice-over on:',
  beats: [
    'Open (0–8s): establish the product / setting with a clear, appealing shot.',
    'Show (8–15s): the product used, applied, or demonstrated with realistic motion.',
    'Benefit (15–22s): reveal the visible result or key detail.',
    'Close (22–30s): settle on a clean hero shot of the product.',
  ],
  example:
    'Example (beauty serum, 30s, voice off): “Rose serum bottle on a bright bathroom shelf, soft morning light, slow push-in → a hand presses two drops onto glowing cheeks → the serum is massaged in, skin turning dewy and radiant → the camera settles on the bottle beside the glowing face.” Keep real skin texture and one continuous setting/light. Turn voice-over on only if you want the person to speak.',
}

/** The presets with a family's wording, those that the order names first. */
export function mergeStylePresets(
  presets: readonly AiMediaPreset[],
  prompts: Readonly<Record<string, string>> = {},
  order: readonly string[] = [],
): AiMediaPreset[] {
  // Each preset is copied, so the shared general lists stay as they are whatever a caller does
  // with the result. `??` falls back only when there is no entry for the id; an empty string would
  // count as a wording and replace the prompt.
  const worded = presets.map((preset) => ({ ...preset, prompt: prompts[preset.id] ?? preset.prompt }))
  // The set drops repeated ids and keeps the place of the first. An id that no preset has yields
  // an empty array, which `flatMap` flattens away, so no gap is left. For `['studio', 'studio',
  // 'none']` this gives the studio preset once.
  const first = [...new Set(order)].flatMap((id) => worded.find((preset) => preset.id === id) ?? [])
  // `includes` compares by identity, which works because `first` holds the very objects of
  // `worded`. Copying the presets again in the step before would make every named one appear
  // twice.
  return [...first, ...worded.filter((preset) => !first.includes(preset))]
}

/**
 * Missing and unknown names are fine: the tests pass `null`, an empty string and `smartphones`,
 * and get the general presets.
 */
export function getImageStylesForCategory(categoryName: string | null | undefined): AiMediaPreset[] {
  // For the family `general` both values are undefined, so the default parameters of
  // `mergeStylePresets` apply and the list comes back in its own order and wording. For `Shoes &
  // Footwear` the order starts with `on_a_model`, and that prompt and the one of `flat_lay` are
  // replaced.
  const { styles, styleOrder } = CATEGORY_MEDIA_PRESET_OVERRIDES[getCategoryFamily(categoryName)]
  return mergeStylePresets(AI_IMAGE_STYLE_PRESETS, styles, styleOrder)
}

export function getVideoStylesForCategory(categoryName: string | null | undefined): AiMediaPreset[] {
  // Reads the video half of the same entry. Mixing the halves would still compile, as both have
  // the same types, but `lifestyle_scene` would then get the wording of a picture.
  const { video, videoOrder } = CATEGORY_MEDIA_PRESET_OVERRIDES[getCategoryFamily(categoryName)]
  return mergeStylePresets(AI_VIDEO_SCENE_PRESETS, video, videoOrder)
}
