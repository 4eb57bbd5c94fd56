/*
 * Per family of categories, this holds the order in which media presets are offered and the
 * prompts that replace the general ones. It is plain data: `getImageStylesForCategory` and
 * `getVideoStylesForCategory` in media-presets.ts pick a family's entry and hand its order and
 * prompts to `mergeStylePresets`. Entries refer to presets by id, so both files have to agree on
 * the ids. The closing sentences and the shared video order are constants declared above the
 * table, because its template strings are filled in when the module loads.
 */
import type { SpecificationFamily } from '@/services/taxonomy/specification-families'

/** How a family of categories orders and words the presets. */
export interface CategoryMediaOverrides {
  /**
   * Ids from `AI_IMAGE_STYLE_PRESETS`, best first. The order need not be complete: a preset that
   * it leaves out follows behind the named ones in its general order, and an id that no preset has
   * is skipped. With `['studio']` alone, the studio shot would come first and the other five would
   * follow unchanged. Leaving the field out keeps the general order.
   */
  styleOrder?: string[]
  /**
   * Prompts by image preset id, each replacing the whole general prompt and not adding to it, so
   * an entry has to carry its own sentence about keeping the product unchanged. Ids without an
   * entry keep the general prompt. The keys are plain strings, so a misspelt id still compiles and
   * simply has no effect.
   */
  styles?: Record<string, string>
  /**
   * Ids from `AI_VIDEO_SCENE_PRESETS`, under the same rules as `styleOrder`. It is separate
   * because the two lists hold different ids: `in_use` exists for clips and `studio` for pictures.
   */
  videoOrder?: string[]
  /**
   * Prompts by video preset id. Each has to contain `the {product}`, the literal placeholder for
   * the product's name, which the tests check in every category. The id `lifestyle_scene` exists
   * for pictures as well, so a wording put here doesn't touch the picture of that id. `health` and
   * `media` leave this out and keep the general video prompts.
   */
  video?: Record<string, string>
}

/**
 * Ends the image prompts below. The tests look for "this exact product" followed later by "exactly
 * unchanged", so a rewording has to keep that phrase. The general image presets spell the same
 * sentence out themselves and don't follow a change made here.
 */
const SAME_IMAGE = 'Keep the product exactly unchanged: same colour, shape, texture, branding and details.'
/**
 * The counterpart for video prompts, which doesn't mention texture. The tests look for "exactly
 * unchanged" in these prompts too.
 */
const SAME_VIDEO = 'Keep the product exactly unchanged: same colour, shape, branding and details.'

/**
 * The video order of the families whose products are best seen at work. They share this one array,
 * so changing it in place would reorder the clips of all of them; `mergeStylePresets` only reads
 * it. A family that needs another order writes its own, as `food` does to put `lifestyle_scene`
 * second.
 */
const USED_FIRST = ['in_use', 'product_hero', 'lifestyle_scene', 'unbox_reveal']

/**
 * The `Record` type demands an entry for each family, so a family added to `SpecificationFamily`
 * doesn't compile until it has one here. The lookups destructure the entry at once and would throw
 * if it were missing, which is why `general` is an empty object: it changes neither order nor
 * wording. In the strings, `${SAME_VIDEO}` is filled in on loading, while `{product}` has no
 * dollar sign and stays in the text as a placeholder.
 */
export const CATEGORY_MEDIA_PRESET_OVERRIDES: Record<SpecificationFamily, CategoryMediaOverrides> = {
  electronics: {
    styleOrder: ['studio', 'lifestyle_scene', 'on_a_model', 'flat_lay', 'staged_room', 'outdoor'],
    styles: {
      lifestyle_scene: `A natural photo of this exact product in genuine use, in hand or on a clean desk, its screen or key feature visible and active. Soft daylight, true-to-life scale and honest reflections. ${SAME_IMAGE}`,
      on_a_model: `A candid photo of a real person naturally using this exact product: holding it, wearing it or interacting with its screen. Soft natural light, authentic skin texture and a softly blurred background. ${SAME_IMAGE}`,
    },
    videoOrder: ['product_hero', 'in_use', 'unbox_reveal', 'lifestyle_scene'],
    video: {
      in_use: `A real person interacts with the {product} at a desk or in a living room, its screen or key feature clearly visible and active, in soft natural light with steady camera movement. ${SAME_VIDEO}`,
    },
  },
  fashion: {
    styleOrder: ['on_a_model', 'lifestyle_scene', 'flat_lay', 'studio', 'outdoor', 'staged_room'],
    styles: {
      on_a_model: `An editorial photo of a real, relatable model wearing this exact product, showing its true fit, drape and movement. Soft natural light, authentic skin texture and a softly blurred background. ${SAME_IMAGE}`,
      flat_lay: `A top-down flat lay of this exact product, neatly arranged with complementary pieces on a neutral surface. Even, soft light that shows the realistic texture of the fabric. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `A real, relatable model wears the {product} and moves, with a turn or a few steps, so that its fit, drape and movement read clearly in soft natural light. ${SAME_VIDEO}`,
    },
  },
  jewelry: {
    styleOrder: ['studio', 'on_a_model', 'flat_lay', 'lifestyle_scene', 'staged_room', 'outdoor'],
    styles: {
      studio: `A macro studio photo of this exact product on a clean, seamless background, directional light catching its material and gemstones with realistic sparkle. ${SAME_IMAGE}`,
      on_a_model: `A close-up photo of this exact product worn on the wrist, neck, ear or finger of a real person, showing its scale and shine. Soft light and authentic skin texture. ${SAME_IMAGE}`,
    },
    videoOrder: ['product_hero', 'in_use', 'unbox_reveal', 'lifestyle_scene'],
    video: {
      product_hero: `A macro video that slowly orbits the {product}, directional light catching its material, gemstones and sparkle, with no people. ${SAME_VIDEO}`,
    },
  },
  home: {
    styleOrder: ['staged_room', 'lifestyle_scene', 'studio', 'flat_lay', 'outdoor', 'on_a_model'],
    styles: {
      lifestyle_scene: `A natural photo of this exact product in use in the real room where it belongs. Warm domestic light, true-to-life scale and honest materials. ${SAME_IMAGE}`,
      staged_room: `This exact product staged in a real room that suits it, with a lived-in feel. Natural window light, true-to-life scale and soft shadows. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `Hands use the {product} in the room or kitchen where it belongs, with natural movement and warm domestic light. ${SAME_VIDEO}`,
      lifestyle_scene: `A candid domestic scene in warm light around the {product}; the camera drifts through the space and settles on it. ${SAME_VIDEO}`,
    },
  },
  appliances: {
    styleOrder: ['lifestyle_scene', 'studio', 'staged_room', 'flat_lay', 'outdoor', 'on_a_model'],
    styles: {
      lifestyle_scene: `A natural photo of this exact product in use, mid-task, on a real kitchen counter or in its room. Soft daylight, true-to-life scale and honest reflections. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `Hands operate the {product} mid-task, its function clearly visible, in soft domestic light; the clip settles on the result. ${SAME_VIDEO}`,
    },
  },
  beauty: {
    styleOrder: ['on_a_model', 'flat_lay', 'studio', 'lifestyle_scene', 'staged_room', 'outdoor'],
    styles: {
      on_a_model: `A close photo of this exact product being applied, or just applied, to the skin or hair of a real person, with a healthy, glowing result. Soft light and authentic skin texture. ${SAME_IMAGE}`,
      flat_lay: `A bright top-down flat lay of this exact product with a swatch, petals or a soft cloth. Even, soft light and clean spacing. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `A real person applies the {product} to skin or hair in soft morning light, with authentic skin texture; the clip settles on the radiant result beside it. ${SAME_VIDEO}`,
    },
  },
  health: {
    styleOrder: ['studio', 'flat_lay', 'lifestyle_scene', 'on_a_model', 'staged_room', 'outdoor'],
    styles: {
      studio: `A clean, trustworthy studio photo of this exact product on a bright neutral background, its packaging crisp and legible under soft, even light. ${SAME_IMAGE}`,
    },
    videoOrder: ['product_hero', 'in_use', 'lifestyle_scene', 'unbox_reveal'],
  },
  food: {
    styleOrder: ['lifestyle_scene', 'flat_lay', 'studio', 'staged_room', 'outdoor', 'on_a_model'],
    styles: {
      lifestyle_scene: `An appetising photo of this exact product served or plated in a real kitchen, at a table or in a café, with steam or condensation where it fits. Soft daylight and real textures. ${SAME_IMAGE}`,
      flat_lay: `A top-down flat lay of this exact product with fresh complementary ingredients on a natural surface. Even, soft light and appetising, real textures. ${SAME_IMAGE}`,
    },
    videoOrder: ['in_use', 'lifestyle_scene', 'product_hero', 'unbox_reveal'],
    video: {
      in_use: `A close-up of the {product} being served, poured or plated, with a little steam or a slow-motion pour in soft natural light. ${SAME_VIDEO}`,
      lifestyle_scene: `A candid, appetising scene at a real table with the {product}; the camera drifts over the food and settles on it in soft daylight. ${SAME_VIDEO}`,
    },
  },
  media: {
    styleOrder: ['flat_lay', 'studio', 'lifestyle_scene', 'staged_room', 'on_a_model', 'outdoor'],
    styles: {
      flat_lay: `A top-down flat lay of this exact product with a mug, a plant or a pen on a calm surface, its cover crisp and legible. Even, soft light. ${SAME_IMAGE}`,
    },
    videoOrder: ['product_hero', 'lifestyle_scene', 'in_use', 'unbox_reveal'],
  },
  sports: {
    styleOrder: ['on_a_model', 'outdoor', 'lifestyle_scene', 'studio', 'flat_lay', 'staged_room'],
    styles: {
      on_a_model: `An action photo of a real person actively using this exact product in a gym, on a trail, on a court or outdoors, with authentic exertion and motion. Natural light and real skin texture. ${SAME_IMAGE}`,
      outdoor: `This exact product in the outdoor setting where it is used, ready for action. Golden natural light, real textures and shallow depth of field. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `A real person actively uses the {product} with authentic exertion and motion in natural light; the clip settles on it in action. ${SAME_VIDEO}`,
    },
  },
  toys: {
    styleOrder: ['lifestyle_scene', 'on_a_model', 'flat_lay', 'studio', 'staged_room', 'outdoor'],
    styles: {
      lifestyle_scene: `A cheerful photo of this exact product being played with or enjoyed in a bright, tidy setting. Soft daylight and true-to-life scale. ${SAME_IMAGE}`,
      on_a_model: `A candid photo of a happy child or person playing with this exact product, tasteful and safe. Soft daylight and a softly blurred background. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `A child or another person happily plays with the {product} in a bright, safe setting; the clip settles on the moment of delight. ${SAME_VIDEO}`,
    },
  },
  automotive: {
    styleOrder: ['studio', 'lifestyle_scene', 'outdoor', 'flat_lay', 'staged_room', 'on_a_model'],
    styles: {
      lifestyle_scene: `A realistic photo of this exact product fitted on the vehicle that it is made for, in a garage or outdoors. Natural light, true-to-life scale and honest materials. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `Hands fit the {product} to the vehicle that it is made for, or it is seen at work there, in natural light; the clip settles on the fitted result. ${SAME_VIDEO}`,
    },
  },
  tools: {
    styleOrder: ['studio', 'lifestyle_scene', 'flat_lay', 'outdoor', 'staged_room', 'on_a_model'],
    styles: {
      lifestyle_scene: `A realistic photo of this exact product in use on a workbench or job site, mid-task. Workshop light, real wear around it and true-to-life scale. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `A real person uses the {product} in workshop light, its function clearly visible; the clip settles on the finished work. ${SAME_VIDEO}`,
    },
  },
  pet: {
    styleOrder: ['lifestyle_scene', 'on_a_model', 'studio', 'flat_lay', 'outdoor', 'staged_room'],
    styles: {
      lifestyle_scene: `A candid photo of this exact product used with or enjoyed by a happy, healthy pet at home or outdoors. Soft natural light and realistic fur. ${SAME_IMAGE}`,
      on_a_model: `A close photo of a happy pet using, wearing or enjoying this exact product. Soft natural light, realistic fur and a softly blurred background. ${SAME_IMAGE}`,
    },
    videoOrder: USED_FIRST,
    video: {
      in_use: `A happy, healthy pet uses or enjoys the {product} in soft natural light; the clip settles on the contented pet with it. ${SAME_VIDEO}`,
    },
  },
  general: {},
}
