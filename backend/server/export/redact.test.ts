import { expect, test } from 'vitest'
import { createRedactor } from './redact.ts'

const redact = createRedactor('token|api_?key$')

test.each([
  ['sftp://me:p@ss@feeds.test/a.csv', 'sftp://REDACTED@feeds.test/a.csv'],
  [
    'https://a.test/?key=1&page=2&X-Amz-Signature=3',
    'https://a.test/?key=REDACTED&page=2&X-Amz-Signature=REDACTED',
  ],
  [
    '{"X-Api-Key": "a\\"b", "from": "me", "token": "cut sho…',
    '{"X-Api-Key":"REDACTED", "from": "me", "token":"REDACTED"',
  ],
  ['https://a.test/@me?mail=me@b.test&code=SAVE10', 'https://a.test/@me?mail=me@b.test&code=SAVE10'],
])('%s is exported as %s', (cell, exported) => {
  expect(redact.text(cell)).toBe(exported)
})
