/** What people call an in-store sale, on every page and in the books. Searches take it with its "#". */
export const saleNumber = (id: string) => `#${id.slice(0, 8)}`
