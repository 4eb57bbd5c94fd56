/*
 * Checks the initials for full, single, blank and missing names, for email addresses, for mere
 * separators and for emoji.
 */
import { expect, test } from 'vitest'
import { avatarInitials } from './avatar-initials'

test.each([
  ['north east wind', null, 'NW'],
  ['solo', '', 'S'],
  ['  ', 'first.last@shop.test', 'FL'],
  [null, 'ada', 'A'],
  ['-_.', undefined, '?'],
  [undefined, undefined, '?'],
  ['🌊 Wave', null, '🌊W'],
])('"%s" with %s is shown as %s', (name, email, initials) => {
  expect(avatarInitials(name, email)).toBe(initials)
})
