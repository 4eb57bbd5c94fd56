const OPENING = /<(?:(?:script|style)\b|!--).*/is

/**
 * HTML without its styles, scripts and comments, which would be read as a part of the text: the descriptions in shop
 * systems' exports have them. Takes no longer for a text that never closes what it opens.
 */
export function withoutCode(html: string): string {
  const parts = html.split(/(<\/(?:script|style)>|-->)/i)
  return parts
    .map((part, at) => {
      if (at % 2 === 1) return OPENING.test(parts[at - 1] ?? '') ? '' : part
      return at < parts.length - 1 ? part.replace(OPENING, '') : part
    })
    .join('')
}
