/*
 * Builds the wording for banner generation: style presets with full prompts, the logo and colour
 * instructions, and the notice for sizes that failed. `bannerTargetOf` turns a subject into a job
 * target, and `bannerPresetsOf` uses that target to choose between cover prompts, which avoid
 * prices, and offer prompts. All of it is plain string building with no state, so each optional
 * part carries its own leading space and leaves no gap when absent.
 */
import type { StoreBranding } from '@/foundation/store/store-service'
import type { AiMediaTarget } from '@/services/media/ai-media-jobs'

/** The record that banners are for: one of the ids, and what its form holds now. */
export interface BannerSubject {
  campaignId?: string
  collectionId?: string
  postId?: string
  lookbookId?: string
  promotionId?: string
  /**
   * Serves as the title for every kind of subject, not just promotions; a blog post's title goes
   * here too.
   */
  promotionName?: string
  /**
   * Read for campaigns, collections and promotions; prompts for posts and lookbooks ignore it.
   */
  promoContext?: { discountLabel?: string; dateLabel?: string }
}

export interface BannerStylePreset {
  id: string
  label: string
  prompt: string
}

/**
 * The first id present wins, in the order written, so a subject holding both a campaign and a
 * promotion id targets the campaign. Promotion is the fallback and is returned even when its id is
 * undefined.
 */
export function bannerTargetOf(subject: BannerSubject): { target: AiMediaTarget; noun: string } {
  if (subject.campaignId) return { target: { campaign_id: subject.campaignId }, noun: 'campaign' }
  if (subject.collectionId) return { target: { collection_id: subject.collectionId }, noun: 'collection' }
  if (subject.postId) return { target: { post_id: subject.postId }, noun: 'blog post' }
  if (subject.lookbookId) return { target: { lookbook_id: subject.lookbookId }, noun: 'lookbook' }
  return { target: { promotion_id: subject.promotionId }, noun: 'promotion' }
}

/**
 * Holds the direction alone; the subject's title, offer and dates are added around it in
 * `bannerPresetsOf`.
 */
type Style = [id: string, label: string, direction: string]

// biome-ignore format: one style a line.
const COVER_STYLES: Style[] = [
  ['editorial', 'Editorial', 'Magazine-style art direction, a confident title with generous empty space and a restrained palette; no price, no discount and no call-to-action button.'],
  ['clean', 'Clean & minimal', 'Plenty of white space, elegant modern lettering and one quiet accent colour, premium and understated; no price or promotional wording.'],
  ['lifestyle', 'Lifestyle', 'A warm, well-lit real scene in which the subject naturally belongs, with soft depth of field and the title set in clear space; no price or promotional wording.'],
  ['product', 'Product-led', 'The product large and photorealistic in an appealing setting, the title as a clean overlay, with a clear visual hierarchy; no price or promotional wording.'],
]

// biome-ignore format: one style a line.
const OFFER_STYLES: Style[] = [
  ['bold', 'Bold & punchy', 'High impact, like a major brand campaign: one big headline, one strong accent colour on a clean ground, a decisive composition and clear room for the text.'],
  ['clean', 'Clean & minimal', 'Plenty of white space, elegant modern lettering and one restrained accent colour, with a premium editorial feel and nothing cluttered.'],
  ['festive', 'Warm & festive', 'Tasteful seasonal styling, soft light and a cohesive palette, friendly but polished and legible, celebratory without kitsch.'],
  ['product', 'Product-led', 'The product large and photorealistic in a well-lit setting, the offer as a clean overlay headline, with a clear visual hierarchy.'],
]

/**
 * Both branches return the same shape, but the style ids differ: only `clean` and `product` occur
 * in both lists, so an id picked for a cover may not exist for an offer.
 */
export function bannerPresetsOf(subject: BannerSubject): BannerStylePreset[] {
  const { target } = bannerTargetOf(subject)
  // A name of nothing but spaces trims to nothing and gives way to the stock wording, so the
  // prompt never quotes a blank title.
  const name = subject.promotionName?.trim()
  // Tests the resolved target instead of the subject, so the wording follows the same precedence
  // as the job itself.
  if (target.post_id || target.lookbook_id) {
    const opening = `A cover image for a ${target.post_id ? 'blog article' : 'shoppable lookbook'} titled "${name || 'our latest story'}".`
    return COVER_STYLES.map(([id, label, direction]) => ({ id, label, prompt: `${opening} ${direction}` }))
  }
  const { discountLabel, dateLabel } = subject.promoContext ?? {}
  // With the name "Summer", the discount "20% off" and the dates "1-7 June", the prompt opens `A
  // promotional banner for "Summer" (20% off).`, goes on with the style's direction and ends with
  // ` Running 1-7 June.`
  const offer = discountLabel ? ` (${discountLabel})` : ''
  const opening = `A promotional banner for "${name || (target.collection_id ? 'our collection' : 'our sale')}"${offer}.`
  const dates = dateLabel ? ` Running ${dateLabel}.` : ''
  return OFFER_STYLES.map(([id, label, direction]) => ({
    id,
    label,
    prompt: `${opening} ${direction}${dates}`,
  }))
}

/**
 * Starts with a space because it is meant to follow an existing prompt. The merchant's note and
 * the theme colour each add a sentence only when set.
 */
export const brandingText = ({ logoNote, themeColor }: StoreBranding) =>
  " Place the supplied logo as a designer places a client's mark: small and clean in a corner, upright and at its own proportions, never stretched, skewed, rotated, outlined or recoloured, with clear space around it. Keep it legible without competing with the headline, over a plain part of the image and never across a busy area or a face, so that it reads as official signage and not as a sticker." +
  (logoNote ? ` Brand guidance from the merchant: ${logoNote}.` : '') +
  (themeColor ? ` Use ${themeColor} as a primary brand accent colour in the design.` : '')

/**
 * Expects at least one size, since the sentence is built around their names. `['desktop',
 * 'mobile']` gives "The desktop and mobile banners ... to get them", and a single size gives
 * "banner" and "it".
 */
export function missingSizesNotice(sizes: string[]): string {
  const [noun, pronoun] = sizes.length > 1 ? ['banners', 'them'] : ['banner', 'it']
  return `The ${sizes.join(' and ')} ${noun} didn't generate this time — try Regenerate to get ${pronoun}. (Only the banners shown below will be saved.)`
}
