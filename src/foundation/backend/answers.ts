import { PostgrestError, type PostgrestSingleResponse } from '@supabase/postgrest-js'

/** What the backend answered; a refusal is logged under the text and thrown with its code and words, as an `Error`. */
export function answerOf<Data>(response: PostgrestSingleResponse<Data>, failure: string): Data {
  if (response.error) {
    console.error(failure, response.error)
    throw new PostgrestError(response.error)
  }
  return response.data
}

/** A row that is there already is as good as stored. */
export function isAlreadyThere(error: PostgrestError): boolean {
  return error.code === '23505' || /duplicate|unique/i.test(error.message)
}
