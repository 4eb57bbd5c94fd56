/** Shop systems write the way to a category, "Clothing > Hoodies", and several categories beside each other. */
export const categoriesIn = (text: string) => text.split(/[>/|,;]/).map((part) => part.trim())

/** What the last one is called. Without a way to it, a comma or a slash may be part of its name. */
export const lastCategoryIn = (text: string) =>
  (/[>|]|\/.*,|\/.*\//.test(text) ? categoriesIn(text) : text.split(';')).at(-1)?.trim() ?? ''
