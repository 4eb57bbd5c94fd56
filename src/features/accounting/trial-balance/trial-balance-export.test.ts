/*
 * Sets the server's clock to 2091 through the date header of a response, then expects that year in
 * the heading, which the device's own clock would not give.
 */
import { expect, test } from 'vitest'
import { compareClocks } from '@/foundation/runtime/server-clock'
import { asOfToday } from './trial-balance-export'

test("a trial balance bears the server's date, whatever the device's clock says", () => {
  compareClocks(new Response(null, { headers: { date: '2091-01-02T09:00:00Z' } }), 'POST')
  expect(asOfToday('UTC')).toMatch(/^As of .*2091/)
})
