const LONGEST_EMAIL = 320

/** Of the form name@domain.tld, without the brackets that mail programs copy along. The length comes first: the pattern takes quadratic time. */
export const isEmailAddress = (text: string) =>
  text.length <= LONGEST_EMAIL && /^[^\s@<>()]+@[^\s@<>()]+\.[^\s@<>()]{2,}$/.test(text)

/** A lenient check for typos; the backend does the real validation. */
export const looksLikeEmail = (text: string) => text.includes('@')
