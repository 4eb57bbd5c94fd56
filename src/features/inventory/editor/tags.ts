/** The items of a comma-separated text. */
export function splitAtCommas(text: string): string[] {
  return text
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean)
}

export const tagsText = (tags: readonly string[] | null | undefined) => (tags ?? []).join(', ')

/** The tags of an edited text. An unedited one returns the stored tags, which may contain commas. */
export function changedTags(text: string, stored: readonly string[] | null | undefined): string[] {
  return text === tagsText(stored) ? [...(stored ?? [])] : splitAtCommas(text)
}
