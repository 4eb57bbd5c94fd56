/** Of the form name@domain.tld. */
export const isEmailAddress = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text)

/** The lenient check, for forms that only catch a slip and leave the verdict to the backend. */
export const looksLikeEmail = (text: string) => text.includes('@')
