/** The query keys that a write of an expense outdates: it may have been posted, too. */
export const EXPENSES_AND_BOOKS = [['expenses'], ['books']]
