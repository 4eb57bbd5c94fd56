/*
 * Turns products into SEO texts by asking the assistant about batches of eight, with at most six
 * requests open at once. Each batch gets a prompt and a table of short keys; the parsed reply is
 * matched back through that table, checked against the echoed name and reduced to the fields that
 * the product lacks. The workers share a queue position, the counts and a final refusal, which
 * spares later batches their request. Suggestions are joined in batch order, whichever reply came
 * first.
 */
import {
  type AssistantReply,
  generateWithAssistant,
  listInReply,
  partsOf,
  UNREADABLE_REPLY,
} from './generate'
import {
  buildSeoBatchPrompt,
  CATCH_ALL_CATEGORY,
  SEO_ENGINE_SYSTEM_PROMPT,
  type SeoProductInput,
} from './seo-prompt'

const SEO_ENGINE_MODEL = 'claude-haiku-4-5'
const SEO_TITLE_MAX_LENGTH = 60
const SEO_DESCRIPTION_MAX_LENGTH = 155
const SEO_BATCH_SIZE = 8
const SEO_PARALLEL_BATCHES = 6
const THIN_DESCRIPTION_WORDS = 15

/** Texts for a product; those after the keywords only where the product lacks them. */
export interface SeoSuggestion {
  sku: string
  seo_title: string
  seo_description: string
  seo_keywords: string[]
  description: string | null
  brand: string | null
  subcategory: string | null
  category: string | null
}

export interface SeoEngineOptions {
  existingSubcategories: readonly string[]
  masterCategories: readonly string[]
  storeId: string
  /**
   * Gets the running total of products in finished batches, refused ones included.
   */
  onProgress?: (done: number) => void
}

export interface SeoEngineResult {
  /** In the order of the products, of which some may have none. */
  suggestions: SeoSuggestion[]
  /** How many products were skipped, and why. */
  unanswered: number
  refusal: string | null
}

/**
 * Trims again after the cut, which can fall just behind a space. Null and undefined give an empty
 * text.
 */
export function clampText(value: unknown, max: number): string {
  return String(value ?? '')
    .trim()
    .slice(0, max)
    .trim()
}

/** Normalizes a name for comparison, as models change quotes, dashes and spaces. */
function normalizeForMatch(value: unknown): string {
  return String(value ?? '')
    .replace(/[\u2018\u2019\u201B\u02BC\u2032]/g, "'")
    .replace(/[\u201C\u201D\u201F\u2033]/g, '"')
    .replace(/[\u2010-\u2015\u2212]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()
}

/**
 * Trims before comparing, so that 'Cups' and ' Cups ' count as one, and keeps the order of first
 * appearance.
 */
const distinct = (texts: readonly string[]) => [...new Set(texts.map((text) => text.trim()).filter(Boolean))]

/**
 * Takes an array or a comma-separated text, as the reply may hold either; anything else gives no
 * keywords.
 */
export function normalizeKeywords(value: unknown): string[] {
  const keywords = Array.isArray(value)
    ? value.map(String)
    : typeof value === 'string'
      ? value.split(',')
      : []
  return distinct(keywords.map((keyword) => keyword.toLowerCase()))
}

/**
 * Counts the words between white space: 14 are thin, 15 are not, and null counts as none.
 */
export const isThinDescription = (description: string | null | undefined) =>
  (description ?? '').trim().split(/\s+/).filter(Boolean).length < THIN_DESCRIPTION_WORDS

/**
 * A model may write the word null as a text, so that is read as nothing, whatever its letter case.
 */
function usable(value: unknown): string | null {
  const text = String(value ?? '').trim()
  return text && text.toLowerCase() !== 'null' ? text : null
}

/** Parses one element of a reply; null if it is unusable. */
function readSuggestion(
  element: unknown,
  products: ReadonlyMap<string, SeoProductInput>,
  categories: ReadonlyMap<string, string>,
): SeoSuggestion | null {
  const parts = partsOf(element)
  // The key belongs to this batch's table alone. A missing id becomes the text 'undefined', which
  // finds no product.
  const product = products.get(String(parts?.get('id')))
  if (!parts || !product) return null
  const [echoedName, name] = [normalizeForMatch(parts.get('name')), normalizeForMatch(product.name)]
  // A reply without a name is accepted on its key alone. Two names that differ mean that the texts
  // were written for another product.
  if (echoedName && name && echoedName !== name) {
    console.warn(
      `[mv-seo-engine] dropping result — echoed name "${parts.get('name')}" != keyed product "${product.name}" (AI id mismatch)`,
    )
    return null
  }
  const category = usable(parts.get('category'))
  // Just products in the general category may be moved. The lookup ignores letter case and returns
  // the name as it is listed; a name off the list gives null.
  const isGeneral = product.category?.trim() === CATCH_ALL_CATEGORY
  const suggestion = {
    sku: product.sku,
    seo_title: clampText(parts.get('seo_title'), SEO_TITLE_MAX_LENGTH),
    seo_description: clampText(parts.get('seo_description'), SEO_DESCRIPTION_MAX_LENGTH),
    seo_keywords: normalizeKeywords(parts.get('seo_keywords')),
    description: isThinDescription(product.description) ? usable(parts.get('description')) : null,
    brand: product.brand ? null : usable(parts.get('brand')),
    subcategory: product.subcategory ? null : usable(parts.get('subcategory')),
    category: (isGeneral && category && categories.get(category.toLowerCase())) || null,
  }
  // The sku is set in any case, and even an empty array is truthy, so both stay out of the check
  // for content.
  const { sku, seo_keywords, ...texts } = suggestion
  return seo_keywords.length > 0 || Object.values(texts).some(Boolean) ? suggestion : null
}

function askSeoModel(prompt: string, systemPrompt: string, storeId: string): Promise<AssistantReply> {
  if (!storeId) console.warn('[mv-seo-engine] missing storeId — cannot authenticate AI call')
  return generateWithAssistant({ prompt, systemPrompt, model: SEO_ENGINE_MODEL, storeId })
}

/** Has the model write SEO texts for products and fill in what they lack. It writes nothing. */
export async function runSeoEngine(
  products: readonly SeoProductInput[],
  { existingSubcategories, masterCategories, storeId, onProgress }: SeoEngineOptions,
): Promise<SeoEngineResult> {
  const subcategories = distinct(existingSubcategories)
  const categories = distinct(masterCategories).filter((name) => name !== CATCH_ALL_CATEGORY)
  const byName = new Map(categories.map((name) => [name.toLowerCase(), name]))
  const batches = Array.from({ length: Math.ceil(products.length / SEO_BATCH_SIZE) }, (_, index) =>
    products.slice(index * SEO_BATCH_SIZE, (index + 1) * SEO_BATCH_SIZE),
  )
  const batchSuggestions: SeoSuggestion[][] = []
  const result: SeoEngineResult = { suggestions: [], unanswered: 0, refusal: null }
  let doneCount = 0
  let final: AssistantReply | undefined

  async function process(batch: readonly SeoProductInput[]): Promise<SeoSuggestion[]> {
    const keyTable = new Map<string, SeoProductInput>()
    const prompt = buildSeoBatchPrompt(batch, keyTable, subcategories, categories)
    // Once a reply was final, each batch that starts later takes it over instead of asking, and so
    // counts as unanswered with the same reason.
    const reply = final ?? (await askSeoModel(prompt, SEO_ENGINE_SYSTEM_PROMPT, storeId))
    if (reply.isFinal) final = reply
    const list = reply.text === null ? null : listInReply(reply.text)
    if (!list) {
      if (reply.text !== null) {
        const fault = /\[.*\]/s.test(reply.text) ? 'malformed JSON' : 'no JSON array'
        console.warn(`[mv-seo-engine] ${fault} in batch response — skipping batch`)
      }
      result.unanswered += batch.length
      result.refusal ??= reply.refusal ?? UNREADABLE_REPLY
      return []
    }
    return list.flatMap((element) => readSuggestion(element, keyTable, byName) ?? [])
  }

  let next = 0
  const worker = async () => {
    while (next < batches.length) {
      // Taken before the first await, so no two workers get the same batch. The place also fixes
      // where its suggestions go.
      const place = next++
      const batch = batches[place] ?? []
      batchSuggestions[place] = await process(batch)
      doneCount += batch.length
      onProgress?.(doneCount)
    }
  }
  // Without products no worker starts, and the result stays empty.
  await Promise.all(Array.from({ length: Math.min(SEO_PARALLEL_BATCHES, batches.length) }, worker))
  result.suggestions = batchSuggestions.flat()
  return result
}
