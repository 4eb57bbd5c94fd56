/** "net terms" gives "Net terms". */
export const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** "net_terms" gives "net terms". */
export const humanizeSnakeCase = (text: string) => text.replaceAll('_', ' ')
