import { slugify } from '@/foundation/text/slug'

/** The title's slug, with "-1", "-2" and so on added until it is free. */
export async function uniqueSlug(
  title: string,
  isTaken: (slug: string) => Promise<boolean>,
): Promise<string> {
  const base = slugify(title)
  let slug = base
  for (let counter = 1; await isTaken(slug); counter++) slug = `${base}-${counter}`
  return slug
}
