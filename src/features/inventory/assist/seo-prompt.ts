/**
 * Holds the standing instructions for the model and builds the message for one batch of products.
 * The message lists each product under a short key and records that key in a table passed in by
 * the caller, so a reply can be traced back without the sku being sent. Lists of subcategories and
 * categories are added when they apply. The catch-all category is shared with the code that reads
 * the reply; both compare it after trimming the product's category.
 */
export const CATCH_ALL_CATEGORY = 'General'

/**
 * The limits of 60 and 155 characters and of 15 words are also constants in the engine, which
 * applies them to the reply, so a change here needs one there. The name General is likewise
 * written out here and not taken from the constant.
 */
export const SEO_ENGINE_SYSTEM_PROMPT = `You are an expert e-commerce merchandiser and SEO copywriter. For each product you produce (a) SEO metadata and (b) light enrichment of MISSING core details.

SEO METADATA, always produced:
- "seo_title": at most 60 characters, the most important keyword first, human-readable, no quotes.
- "seo_description": at most 155 characters, compelling and keyword-rich, one or two sentences, no quotes.
- "seo_keywords": an array of 4 to 10 lower-case, de-duplicated, highly relevant keywords.

ENRICHMENT, only where the input field is missing or blank, otherwise null:
- "description": when the product's description is blank or very thin (under about 15 words), a concise description of one to three sentences from its name, category and brand. When a good description exists, null: do not rewrite it.
- "brand": only when a recognisable brand word in the product NAME identifies it. Never guess it from the category; else null.
- "subcategory": when blank. Prefer an existing subcategory from the given list, and fewer, broader subcategories that many products share over many narrow ones. Use a new name only when none fits, and the same subcategory for similar products across the batch. Null when the input has one.
- "category": only when the product's Category is exactly "General" and a list of VALID CATEGORIES is given: the single best-fitting category from that list, judged from name, subcategory and description. Examples: "Wireless Earbuds Pro" belongs in "Audio & Headphones", "Cotton Crew T-Shirt, Men" in "Men's Clothing", "Stainless Steel Frying Pan" in "Kitchen & Dining". It must be an exact string from the list, never invented or rephrased. Null when the category is not "General", when no list is given or when nothing fits; do not move a product out of "General" unless a listed category clearly fits.

GENERAL RULES
- Rest everything only on the given product facts. Do not invent specifications, materials or claims.
- Use null, not an empty text, for any enrichment field that you are not confident about or that already has a value.

REPLY with ONLY a valid JSON array with exactly one element per input product, in the same order. Each element echoes the product's "id" and "name" exactly as they were sent: they match your output to the product, and a wrong id or name corrupts a different product. It carries "seo_title", "seo_description", "seo_keywords" (array), "description", "brand", "subcategory" and "category" (each a text or null). No prose, no markdown, no code fences.`

export interface SeoProductInput {
  /** The caller's own key, returned as it came. */
  sku: string
  name: string | null
  description: string | null
  category: string | null
  subcategory: string | null
  brand: string | null
}

/**
 * How many characters of a description go into the prompt; the rest is cut off.
 */
const DESCRIPTION_SENT = 400

/** Lists the batch's products, each with the key that the reply refers to. */
export function buildSeoBatchPrompt(
  batch: readonly SeoProductInput[],
  keyTable: Map<string, SeoProductInput>,
  existingSubcategories: readonly string[],
  validCategories: readonly string[],
): string {
  const lines = batch.map((product, index) => {
    const { name, brand, category, subcategory, description } = product
    // Counts from p0 in each batch, so keys repeat between batches and each batch needs a table of
    // its own.
    const key = `p${index}`
    keyTable.set(key, product)
    // An empty text counts as missing, like null. The category has no such mark: without one its
    // part is left out, and the engine then accepts no category for the product.
    return [
      `id=${key}`,
      `Name: ${name ?? ''}`,
      `Brand: ${brand || '(MISSING)'}`,
      ...(category ? [`Category: ${category}`] : []),
      `Subcategory: ${subcategory || '(MISSING)'}`,
      `Description: ${description?.trim() ? description.slice(0, DESCRIPTION_SENT) : '(MISSING)'}`,
    ].join(' | ')
  })
  // Without a product in the general category the list would serve nothing, as the engine takes no
  // category for the others.
  const someGeneral = batch.some(({ category }) => category?.trim() === CATCH_ALL_CATEGORY)
  // Each section ends in a line break and the join adds another, which leaves a blank line between
  // sections.
  return [
    `Produce SEO metadata + fill MISSING details for the following ${batch.length} product(s). Echo each product's id exactly. Return null for any enrichment field that already has a value or that you cannot confidently infer.\n`,
    ...(existingSubcategories.length > 0
      ? [
          `EXISTING SUBCATEGORIES (REUSE these before inventing new ones; prefer fewer shared ones):\n${existingSubcategories.join(', ')}\n`,
        ]
      : []),
    ...(validCategories.length > 0 && someGeneral
      ? [
          `VALID CATEGORIES (for products whose Category is "${CATCH_ALL_CATEGORY}", pick the single best-fitting name FROM THIS EXACT LIST or return null — never invent):\n${validCategories.join(', ')}\n`,
        ]
      : []),
    `${lines.join('\n')}\n`,
    'Respond with the JSON array only — no additional text.',
  ].join('\n')
}
