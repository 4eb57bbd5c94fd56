import type { InventoryItem } from '@/services/products/product-records'
import type { StoredTexts } from './product-texts'
import { isThinDescription } from './seo-engine'
import { CATCH_ALL_CATEGORY } from './seo-prompt'

export type EnhancerProduct = Pick<
  InventoryItem,
  | 'product_id'
  | 'name'
  | 'brand'
  | 'category_id'
  | 'category_name'
  | 'subcategory_name'
  | 'seo_title'
  | 'seo_description'
  | 'seo_keywords'
>

export interface EnhancerCandidate {
  id: string
  name: string
  description: string | null
  brand: string | null
  categoryId: string | null
  categoryName: string | null
  subcategoryName: string | null
  hasSeo: boolean
  stored: StoredTexts
}

/** One candidate a product, named after its first row. Catalogue rows come without their descriptions. */
export function toEnhancerCandidates(
  products: readonly EnhancerProduct[],
  descriptions: ReadonlyMap<string, string>,
): EnhancerCandidate[] {
  const candidates = new Map<string, EnhancerCandidate>()
  for (const row of products) {
    if (candidates.has(row.product_id)) continue
    const { seo_title, seo_description, seo_keywords } = row
    const description = plainText(descriptions.get(row.product_id))
    candidates.set(row.product_id, {
      id: row.product_id,
      name: row.name,
      description,
      brand: row.brand,
      categoryId: row.category_id,
      categoryName: row.category_name,
      subcategoryName: row.subcategory_name,
      hasSeo: Boolean(seo_title?.trim() && seo_description?.trim()),
      stored: { seo_title, seo_description, seo_keywords: seo_keywords?.join(', '), description },
    })
  }
  return [...candidates.values()]
}

/** HTML tags are stripped: the model doesn't need them. */
const plainText = (html: string | undefined) =>
  html
    ?.replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim() || null

export const needsEnhancement = ({ description, hasSeo, brand }: EnhancerCandidate) =>
  isThinDescription(description) || !hasSeo || !brand

export const enhancerBlockReason = ({ name }: EnhancerCandidate) =>
  name.trim() ? null : 'Missing a product name'

/** The candidates with missing texts, or all if there are none. */
export function firstSelection(candidates: readonly EnhancerCandidate[]): Set<string> {
  const wanting = candidates.filter(needsEnhancement)
  return new Set((wanting.length > 0 ? wanting : candidates).map(({ id }) => id))
}

/** The names that a product can be moved to out of the catch-all category. */
export const validCategories = (categories: readonly { name: string }[]) =>
  categories.map(({ name }) => name).filter((name) => name && name !== CATCH_ALL_CATEGORY)
