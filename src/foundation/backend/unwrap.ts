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
