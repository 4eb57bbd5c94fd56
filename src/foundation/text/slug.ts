/** "Size (cm)" gives "size-cm". */
export const slugify = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

/** Filters a slug as it is typed: other characters are dropped, not turned into hyphens. */
export const filterSlug = (typedText: string) => typedText.toLowerCase().replace(/[^a-z0-9-]/g, '')

/** The key under which a field's values are stored: "Size (cm)" gives "size_cm". */
export const fieldNameFromLabel = (label: string) => slugify(label).replaceAll('-', '_')
