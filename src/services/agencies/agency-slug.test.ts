/*
 * Checks slugs for punctuation, a name without letters, and a cut after 39 letters.
 */
import { expect, test } from 'vitest'
import { toAgencySlug } from './agency-slug'

test.each([
  ['Acme Widgets & Co.', 'acme-widgets-co'],
  ['  ?! ', ''],
  [`${'a'.repeat(39)} more`, 'a'.repeat(39)],
])('%j proposes the slug %j', (name, slug) => {
  expect(toAgencySlug(name)).toBe(slug)
})
