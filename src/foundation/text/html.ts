export function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}

const REFERENCES: Record<string, string> = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&amp;': '&' }

/** The text of HTML that has been sanitised, with a line for each block. Plain text stays as it is. */
export const textOfHtml = (html: string): string =>
  html
    .replace(/<br>|<\/(?:p|h\d|li|t[dh])>(?!\n)/g, '\n')
    .replace(/<\/?[a-z][^>]*(>|$)/gi, (tag, end) => (end ? '' : tag))
    .replace(/&(?:lt|gt|quot|amp);/g, (reference) => REFERENCES[reference] ?? reference)
    .trim()
