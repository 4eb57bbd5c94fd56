import type { FaqCategory } from './faq-content'

/** The items whose question or search words contain the text; categories without one are dropped. */
export function searchFaq(categories: FaqCategory[], text: string): FaqCategory[] {
  const query = text.trim().toLowerCase()
  return categories
    .map((category) => ({
      ...category,
      items: category.items.filter((item) => `${item.q} ${item.text}`.toLowerCase().includes(query)),
    }))
    .filter((category) => category.items.length > 0)
}
