export const slugOf = (title: string) =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

export const filterSlug = (typed: string) => typed.toLowerCase().replace(/[^a-z0-9-]/g, '')

/** The title's slug, with "-1", "-2" and so on added until it is free. */
export async function uniqueSlug(
  title: string,
  isTaken: (slug: string) => Promise<boolean>,
): Promise<string> {
  const base = slugOf(title)
  let slug = base
  for (let counter = 1; await isTaken(slug); counter++) slug = `${base}-${counter}`
  return slug
}
