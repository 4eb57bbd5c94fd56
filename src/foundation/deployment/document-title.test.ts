/*
 * Checks the section label that a path yields and the title made from it. In the last path the
 * prefix is empty and "sales" has no label of its own, so its first segment is title-cased to
 * "Sales".
 */
import { expect, test } from 'vitest'
import { composeDocumentTitle, getRouteSectionLabel } from './document-title.ts'

test.each([
  ['/app/b2b/quotes', '/app', 'RFQs & Quotes'],
  ['/app/orders/0b6b3c1e-9c1e-4d5e-8f00-1234567890ab', '/app', 'Orders'],
  ['/app', '/app', 'Dashboard'],
  ['/agency/clients', '/agency', 'Merchants'],
  ['/super/error-logs', '/super', 'Error Logs'],
  ['/sales/new-returns/42', '', 'Sales'],
])('%s lies in the section "%s · %s"', (path, prefix, section) => {
  expect(getRouteSectionLabel(path, prefix, 'Dashboard')).toBe(section)
})

test('a title names the product where no store has a name', () => {
  expect(composeDocumentTitle('Dashboard', ' ')).toBe('Dashboard · Merovant')
  expect(composeDocumentTitle('', 'Ace')).toBe('Ace')
})
