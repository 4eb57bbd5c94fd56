/** Of the form name@domain.tld. */
export const isEmailAddress = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text)

/** A lenient check for typos; the backend does the real validation. */
export const looksLikeEmail = (text: string) => text.includes('@')
