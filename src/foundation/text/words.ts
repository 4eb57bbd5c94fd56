/** "net terms" gives "Net terms". */
export const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** "net_terms" gives "net terms". */
export const humanizeSnakeCase = (text: string) => text.replaceAll('_', ' ')

/** "net_terms" gives "Net Terms"; other punctuation stays. */
export const titleCaseWords = (text: string) =>
  humanizeSnakeCase(text).replace(/\b\w/g, (letter) => letter.toUpperCase())

/** For free text in any script: hyphens and runs of blanks become one space too. */
export const capitalizeWords = (text: string) =>
  text
    .replace(/[\s_-]+/g, ' ')
    .trim()
    .replace(/(^| )\p{L}/gu, (start) => start.toUpperCase())

/** What people typed, with a full stop where they set none, so that another sentence can follow. */
export const asSentence = (text: string) => (/[.!?…]\s*$/.test(text) ? text.trim() : `${text.trim()}.`)
