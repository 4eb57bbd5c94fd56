import { PostgrestError, type PostgrestSingleResponse } from '@supabase/postgrest-js'

/** Returns a response's data, or throws its error as an `Error` that keeps the code. With `logAs` it is logged too. */
export function unwrap<Data>(response: PostgrestSingleResponse<Data>, logAs?: string): Data {
  if (response.error) {
    if (logAs) console.error(logAs, response.error)
    throw new PostgrestError(response.error)
  }
  return response.data
}

export function isUniqueViolation(error: PostgrestError): boolean {
  return error.code === '23505' || /duplicate|unique/i.test(error.message)
}

/** One page of a list that the server pages, and how many rows match in all. */
export interface Page<Row> {
  rows: Row[]
  total: number
}

/** `unwrap` for `.select(columns, { count: 'exact' }).range(from, to)`. A range past the end is an empty page. */
export function unwrapPage<Row>(response: PostgrestSingleResponse<Row[]>, logAs?: string): Page<Row> {
  if (response.error?.code === 'PGRST103') return { rows: [], total: 0 }
  return { rows: unwrap(response, logAs), total: response.count ?? 0 }
}
