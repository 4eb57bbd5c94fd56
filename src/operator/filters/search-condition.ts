import { escapeOrTerm } from '@/foundation/backend/backend-client'

/** An `or` filter for rows where one of the columns contains the text. */
export const searchCondition = (columns: string[], search: string) =>
  columns.map((column) => `${column}.ilike.%${escapeOrTerm(search)}%`).join(',')
