import * as z from 'zod'
import { optionalMoneyAmount } from '@/shared/forms/schemas'
import { moneyText } from '@/ui/money-text'
import type { WebsiteProductRow } from './website-product-rows'

export const websiteDetailsSchema = z
  .object({
    online_name: z.string().trim(),
    online_price: optionalMoneyAmount('Enter a price of 0 or more').transform((price) => price ?? 0),
    is_online_enabled: z.boolean(),
    featured: z.boolean(),
    online_description: z.string(),
    tags: z.string().transform((text) => text.split(',').flatMap((tag) => tag.trim() || [])),
    seo_title: z.string(),
    seo_description: z.string(),
  })
  .transform((details) => ({ ...details, featured: details.featured && details.is_online_enabled }))

type WebsiteDetails = z.output<typeof websiteDetailsSchema>

function shownDetails(row: WebsiteProductRow): WebsiteDetails {
  return {
    online_name: row.name,
    online_price: row.price,
    is_online_enabled: row.websiteEnabled,
    featured: row.featured,
    online_description: row.webDescription,
    tags: row.tags,
    seo_title: row.seoTitle,
    seo_description: row.seoDescription,
  }
}

export const toDetailsFormValues = (row: WebsiteProductRow) => ({
  ...shownDetails(row),
  online_price: moneyText(row.price, 2),
  tags: row.tags.join(', '),
})

/**
 * The form shows fallbacks, such as one variant's price. Sent back unchanged, they would become the product's. The base
 * price typed back is no online price either, so that later changes of the base price are followed. A new price ends a sale,
 * which would go on in its place.
 */
export function changedDetails(
  row: WebsiteProductRow,
  details: WebsiteDetails,
): Partial<WebsiteDetails> & { online_sale_price?: null } {
  const shownDetails = {
    ...websiteDetailsSchema.safeParse(toDetailsFormValues(row)).data,
    featured: row.featured,
  }
  const before = new Map(Object.entries(shownDetails))
  const changes: Partial<WebsiteDetails> = Object.fromEntries(
    Object.entries(details).filter(
      ([key, value]) => JSON.stringify(value) !== JSON.stringify(before.get(key)),
    ),
  )
  if (changes.online_price === undefined) return changes
  return {
    ...changes,
    ...(changes.online_price === row.variantPrice && { online_price: 0 }),
    ...(row.hasSalePrice && { online_sale_price: null }),
  }
}
