/** The word for that count. Pass the plural unless it just adds an "s": `plural(n, 'is', 'are')`. */
export const plural = (count: number, one: string, many = `${one}s`) => (count === 1 ? one : many)

/** The count with its word: "1 item", "3 items". */
export const formatCount = (count: number, one: string, many?: string) =>
  `${count} ${plural(count, one, many)}`
