/*
 * Checks that hashing shares its turns between senders and that normalization neither separates
 * equal passwords nor stalls on huge ones.
 */
import { expect, test } from 'vitest'
import { asSender } from '../database/sender.ts'
import { hashPassword, matchesPassword } from './passwords.ts'

test('many passwords of one sender hold up neither tokens nor the next person', async () => {
  const finished: string[] = []
  const hashAs = (name: string) =>
    asSender({ name, limitMs: 1000 }, () => hashPassword('correct horse')).then(() => finished.push(name))
  const flood = Array.from({ length: 8 }, () => hashAs('flood'))
  // What verifies tokens takes the same threads.
  await crypto.subtle.digest('SHA-256', new Uint8Array(8))
  expect(finished).toEqual([])
  await hashAs('cashier')
  // The count includes 'cashier' itself, so at most three of the flood's eight hashes may be done
  // by now.
  expect(finished.length).toBeLessThan(5)
  await Promise.all(flood)
})

test('an accent counts the same however it was typed, and no number of them stops the server', async () => {
  expect(await matchesPassword('cafe\u0301 noir', await hashPassword('caf\u00e9 noir'))).toBe(true)
  // With 1,000,001 units this is far past the 1000 up to which `normalized` reorders accents.
  const endless = `e${'\u0301'.repeat(500_000)}${'\u0316'.repeat(500_000)}`
  expect(await matchesPassword(endless, await hashPassword(endless))).toBe(true)
})
