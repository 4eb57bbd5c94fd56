/** The pattern of this text as it was typed, in capitals or not. A star can't be escaped, and would stand for any text. */
export const literally = (text: string) =>
  text
    .trim()
    .replace(/[\\%_]/g, '\\$&')
    .replaceAll('*', '_')

/** The pattern of texts that contain this one. */
export const containing = (text: string) => `%${literally(text)}%`

/** An "or" filter for rows in which one of the columns contains the text, with or without its accents. */
export function searchFilter(columns: string[], text: string): string {
  // In quotes, or a comma or bracket would end the filter.
  const pattern = JSON.stringify(containing(text))
  return columns.map((column) => `${column}.typed.${pattern}`).join(',')
}
