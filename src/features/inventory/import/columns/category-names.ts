import { categoriesIn } from '@/services/taxonomy/category-path'
import { CATEGORY_SYNONYMS } from './category-synonyms'

export interface NamedCategory {
  id: string
  name: string
}

const wordsOf = (text: string) =>
  ` ${text
    .toLowerCase()
    .replace(/['’]/g, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()} `

const SYNONYMS = CATEGORY_SYNONYMS.flatMap(([category, synonyms]) =>
  synonyms.map((synonym) => ({ category, words: wordsOf(synonym) })),
)

const wordSet = (texts: string) => new Set(texts.split(', ').map(wordsOf))

/** Goods whose groups, "Men" or "Construction", are called like other goods. */
const DEPARTMENTS = wordSet(
  'toys, shoes, footwear, bags, handbags, watches, jewelry, jewellery, beauty, cosmetics, makeup, make up, perfume, perfumes, fragrance, fragrances',
)
const GROUPS = wordSet(
  'men, mens, women, womens, ladies, kids, children, boys, girls, construction, building, cars, outdoor, nails',
)

/**
 * Finds the store's category that a cell means: by its name or id, then by a synonym that is the whole text, then by one
 * whose words the text holds or is part of.
 */
export function categoryFinder<Category extends NamedCategory>(categories: readonly Category[]) {
  const byName = new Map(categories.toReversed().map((one) => [one.name.trim().toLowerCase(), one]))
  const byId = new Map(categories.map((one) => [one.id, one]))
  const byExactName = new Map(categories.toReversed().map((one) => [one.name, one]))
  const synonyms = SYNONYMS.flatMap(({ category, words }) => {
    const ownCategory = byExactName.get(category)
    return ownCategory ? [{ own: ownCategory, words }] : []
  })
  const categoryByText = new Map<string, Category | null>()

  const categoryNamed = (text: string) =>
    byName.get(text.trim().toLowerCase()) ?? byId.get(text.trim()) ?? null
  /** "Clothing > Hoodies" is the nearest category on the way that the store has. */
  const onPath = (text: string) => categoriesIn(text).map(categoryNamed).findLast(Boolean)
  const bySynonym = (text: string): Category | null => {
    const words = wordsOf(text)
    if (!words.trim()) return null
    const synonym =
      synonyms.find((one) => one.words === words) ??
      synonyms.find((one) => words.includes(one.words) || one.words.includes(words))
    return synonym?.own ?? null
  }
  /** "Toys > Construction" are toys. */
  const onPathBySynonym = (text: string) => {
    const parts = categoriesIn(text)
    const isGrouped = parts.some((part) => DEPARTMENTS.has(wordsOf(part)))
    return parts
      .filter((part) => !isGrouped || !GROUPS.has(wordsOf(part)))
      .map(bySynonym)
      .findLast(Boolean)
  }
  return {
    named: categoryNamed,
    find(text: string): Category | null {
      let category = categoryByText.get(text)
      if (category === undefined) {
        category = categoryNamed(text) ?? onPath(text) ?? onPathBySynonym(text) ?? bySynonym(text)
        categoryByText.set(text, category)
      }
      return category
    },
  }
}
export type CategoryFinder = ReturnType<typeof categoryFinder>
