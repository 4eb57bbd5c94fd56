/*
 * Checks which presets a category gets, in which order and with which wording. The lookups run
 * against the real table of families, so an edit to that table can fail here, while the last test
 * gives the merge step small presets of its own.
 */
import { expect, test } from 'vitest'
import { CATEGORY_SPEC_FAMILY } from '../taxonomy/specification-families.ts'
import {
  AI_IMAGE_STYLE_PRESETS,
  AI_VIDEO_SCENE_PRESETS,
  getImageStylesForCategory,
  getVideoStylesForCategory,
  MEDIA_PRODUCT_PLACEHOLDER,
  mergeStylePresets,
} from './media-presets.ts'

const ids = (presets: { id: string }[]) => presets.map(({ id }) => id)

// `toEqual` compares contents, so the fresh copies that the lookups return still match the general
// lists.
test.each(['', null, 'smartphones', 'General'])('category %s has the presets as they stand', (name) => {
  expect(getImageStylesForCategory(name)).toEqual(AI_IMAGE_STYLE_PRESETS)
  expect(getVideoStylesForCategory(name)).toEqual(AI_VIDEO_SCENE_PRESETS)
})

test('a family puts first what shows its products best, in its own words', () => {
  const styles = getImageStylesForCategory('Shoes & Footwear')
  expect(ids(styles)).toEqual([
    'on_a_model',
    'lifestyle_scene',
    'flat_lay',
    'studio',
    'outdoor',
    'staged_room',
  ])
  // What remains are the styles whose prompt equals no general one, in the family's order.
  const reworded = styles.filter(
    (style) => !AI_IMAGE_STYLE_PRESETS.some(({ prompt }) => prompt === style.prompt),
  )
  expect(ids(reworded)).toEqual(['on_a_model', 'flat_lay'])
  expect(ids(getVideoStylesForCategory('Lighting'))).toEqual([
    'in_use',
    'product_hero',
    'lifestyle_scene',
    'unbox_reveal',
  ])
})

test('every category has each preset once, and every prompt keeps the product as it is', () => {
  for (const category of CATEGORY_SPEC_FAMILY.keys()) {
    const [images, videos] = [getImageStylesForCategory(category), getVideoStylesForCategory(category)]
    // Both sides are sorted, so a lost or doubled preset fails while a different order doesn't.
    expect(ids(images).sort()).toEqual(ids([...AI_IMAGE_STYLE_PRESETS]).sort())
    expect(ids(videos).sort()).toEqual(ids([...AI_VIDEO_SCENE_PRESETS]).sort())
    // The flags let "This" begin a sentence and let the match run across line breaks.
    for (const { prompt } of images) expect(prompt).toMatch(/this exact product.*exactly unchanged/is)
    for (const { prompt } of videos) {
      expect(prompt).toContain(`the ${MEDIA_PRODUCT_PLACEHOLDER}`)
      expect(prompt).toContain('exactly unchanged')
    }
  }
})

// The repeated `studio` counts once, `none` is dropped, and the unnamed `a` and `b` follow in
// their own order.
test('an order may repeat itself and name what is not there', () => {
  const presets = ['a', 'studio', 'b'].map((id) => ({ id, label: id, prompt: id }))
  expect(ids(mergeStylePresets(presets, {}, ['studio', 'studio', 'none']))).toEqual(['studio', 'a', 'b'])
})
