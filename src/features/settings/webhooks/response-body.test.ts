/*
 * Pins down which answers of a receiver count as a complaint about the signature, from JSON fields
 * to plain text.
 */
import { expect, test } from 'vitest'
import { isSignatureMismatchResponse } from './response-body'

// An empty, null or false `verify_error` is no complaint in itself, but the text is still
// searched: the fifth row counts because of its note.
test.each([
  ['{"signature_verified": false}', true],
  ['{"verify_error": "bad"}', true],
  ['{"verify_error": ""}', false],
  ['{"verify_error": null, "signature_verified": true}', false],
  ['{"verify_error": false, "note": "Signature mismatch"}', true],
  ['INVALID   SIGNATURE', true],
  ['null', false],
  ['ok', false],
  [null, false],
])('the answer %s is a complaint about the signature: %s', (body, expected) => {
  expect(isSignatureMismatchResponse(body)).toBe(expected)
})
