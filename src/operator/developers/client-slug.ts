export const proposeSlug = (appName: string) =>
  appName
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

/** What is kept of a typed slug: other characters are dropped, not turned into hyphens. */
export const typedSlug = (text: string) => text.toLowerCase().replace(/[^a-z0-9-]/g, '')
