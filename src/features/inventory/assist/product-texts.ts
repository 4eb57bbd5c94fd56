/*
 * Carries the assistant's suggestions through the merchant's edits and into the catalogue. A
 * suggestion becomes a proposal, each proposal gets a first edit that accepts it unchanged, and
 * later edits are merged into copies of a map keyed by product id. Applying resolves categories
 * and subcategories for the accepted proposals first, because the product rows need their ids,
 * then writes the rows in batches and refreshes the catalogue.
 */
import { refreshProductCatalog } from '@/services/products/product-catalog'
import type { ProductChanges } from '@/services/products/product-records'
import { nextProductRows, writeProductRows } from '@/services/products/product-rows'
import { ensureCategoriesActive } from '@/services/taxonomy/category-service'
import { subcategoriesByName, subcategoryKey } from '../subcategories-by-name'
import type { SeoSuggestion } from './seo-engine'

/** A product's own texts, which an accepted proposal replaces. */
export type StoredTexts = Partial<
  Record<'seo_title' | 'seo_description' | 'seo_keywords' | 'description', string | null>
>

/** What the assistant proposes for one product; the last four only where it does. */
export interface EnhancerSuggestion {
  productId: string
  name: string
  categoryId: string | null
  stored?: StoredTexts
  seo_title: string
  seo_description: string
  /** With commas between them. */
  seo_keywords: string
  description?: string
  brand?: string
  subcategory?: string
  category?: string
}

/** The merchant's version of a proposal. */
export interface EnhancerEdit
  extends Required<Omit<EnhancerSuggestion, 'productId' | 'name' | 'categoryId' | 'stored'>> {
  /**
   * When false, the proposal is left out altogether: no row is written, and no category or
   * subcategory is prepared for it.
   */
  accepted: boolean
  /**
   * Kept apart from the category name, so that unticking the move doesn't lose the chosen name.
   */
  applyCategory: boolean
}

export function proposedTexts(
  { seo_title, seo_description, seo_keywords, description, brand, subcategory }: SeoSuggestion,
  {
    productId,
    name,
    categoryId,
    stored,
  }: Pick<EnhancerSuggestion, 'productId' | 'name' | 'categoryId' | 'stored'>,
): EnhancerSuggestion {
  // An optional text that is null or empty adds no key at all. Its absence matters: the card hides
  // that input and changesOf leaves the field alone.
  return {
    productId,
    name,
    categoryId,
    stored,
    // Where nothing is proposed, the product keeps its own text.
    seo_title: seo_title || stored?.seo_title || '',
    seo_description: seo_description || stored?.seo_description || '',
    seo_keywords: seo_keywords.join(', ') || stored?.seo_keywords || '',
    ...(description && { description }),
    ...(brand && { brand }),
    ...(subcategory && { subcategory }),
  }
}

/**
 * Missing optional texts become empty strings because the inputs need a string. The category move
 * starts ticked only if a category was proposed.
 */
export const firstEdit = (texts: EnhancerSuggestion): EnhancerEdit => ({
  accepted: true,
  seo_title: texts.seo_title,
  seo_description: texts.seo_description,
  seo_keywords: texts.seo_keywords,
  description: texts.description ?? '',
  brand: texts.brand ?? '',
  subcategory: texts.subcategory ?? '',
  category: texts.category ?? '',
  applyCategory: texts.category !== undefined,
})

export type Edits = ReadonlyMap<string, EnhancerEdit>

export const firstEdits = (proposals: readonly EnhancerSuggestion[]): Edits =>
  new Map(proposals.map((texts) => [texts.productId, firstEdit(texts)]))

/**
 * Returns a new map instead of changing the old one, so a state holder sees a new reference. A
 * product without an edit starts from its proposal.
 */
export const withEdit = (edits: Edits, texts: EnhancerSuggestion, changes: Partial<EnhancerEdit>): Edits =>
  new Map(edits).set(texts.productId, { ...(edits.get(texts.productId) ?? firstEdit(texts)), ...changes })

/**
 * Duplicates are dropped after trimming, with case respected: 'tea, Tea, tea,' gives tea and Tea.
 */
const keywordsOf = (text: string) => [
  ...new Set(
    text
      .split(',')
      .map((keyword) => keyword.trim())
      .filter(Boolean),
  ),
]

/** The update for an accepted proposal. Its texts are for the online store, so the product is published. */
export function changesOf(texts: EnhancerSuggestion, edit: EnhancerEdit): ProductChanges {
  const keywords = keywordsOf(edit.seo_keywords)
  // Description and brand are included only if they were proposed and the edit isn't blank. A
  // cleared SEO field, by contrast, is sent as null.
  const filled = (key: 'description' | 'brand') =>
    texts[key] !== undefined && edit[key].trim() ? { [key]: edit[key].trim() } : {}
  return {
    seo_title: edit.seo_title || null,
    seo_description: edit.seo_description || null,
    seo_keywords: keywords.length > 0 ? keywords : null,
    is_online_enabled: true,
    ...filled('description'),
    ...filled('brand'),
  }
}

/** Writes the accepted proposals and returns how many products took them. */
export async function applyProductTexts(
  proposals: readonly EnhancerSuggestion[],
  edits: Edits,
  categories: readonly { id: string; name: string }[],
  storeId: string,
  onProgress: (done: number) => void = () => undefined,
): Promise<number> {
  // Names are matched without regard to case; of two that differ only in case, the later one wins.
  const byName = new Map(categories.map(({ id, name }) => [name.toLowerCase(), id]))
  const acceptedTexts = proposals.flatMap((texts) => {
    const edit = edits.get(texts.productId)
    if (!edit?.accepted) return []
    // A name that matches no category gives undefined, and the product then stays where it is.
    const newCategoryId = edit.applyCategory ? byName.get(edit.category.trim().toLowerCase()) : undefined
    // The subcategory must belong to the category the product ends up in: the new one if it moves,
    // otherwise its present one. Without either, no subcategory is set.
    const category_id = newCategoryId ?? texts.categoryId
    const name = texts.subcategory === undefined ? '' : edit.subcategory.trim()
    return [
      { texts, edit, moved: newCategoryId, subcategory: name && category_id ? { name, category_id } : null },
    ]
  })
  await ensureCategoriesActive(
    acceptedTexts.map(({ moved }) => moved),
    storeId,
  )
  const { ids } = await subcategoriesByName(
    acceptedTexts.flatMap(({ subcategory }) => subcategory ?? []),
    'Auto-created by AI enhancer',
    storeId,
  )
  let writtenCount = 0
  try {
    const rows = acceptedTexts.map(({ texts, edit, moved, subcategory }) => {
      // Null or undefined here leaves subcategory_id out of the row.
      const subcategory_id = subcategory && ids.get(subcategoryKey(subcategory))
      return {
        product: {
          id: texts.productId,
          ...changesOf(texts, edit),
          ...(moved && { category_id: moved }),
          ...(subcategory_id && { subcategory_id }),
        },
        variants: [],
      }
    })
    // The position advances by the size of each batch, so the loop ends only if every batch holds
    // at least one row.
    for (let doneCount = 0; doneCount < rows.length; ) {
      const batch = nextProductRows(rows, doneCount, (row) => row)
      const answers = await writeProductRows(batch, storeId)
      // Failed rows count as done but not as written: three rows with one error report progress 3
      // and return 2.
      writtenCount += answers.filter(({ error }) => !error).length
      doneCount += batch.length
      onProgress(doneCount)
    }
  } finally {
    // Runs even if a batch throws, since earlier batches may already have changed products. The
    // error still reaches the caller.
    await refreshProductCatalog(storeId)
  }
  return writtenCount
}
