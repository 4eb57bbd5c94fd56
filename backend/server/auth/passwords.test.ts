import { expect, test } from 'vitest'
import { asSender } from '../database/sender.ts'
import { hashPassword } from './passwords.ts'

test('many passwords of one sender hold up neither tokens nor the next person', async () => {
  const finished: string[] = []
  const hashAs = (name: string) =>
    asSender({ name, limitMs: 1000 }, () => hashPassword('correct horse')).then(() => finished.push(name))
  const flood = Array.from({ length: 8 }, () => hashAs('flood'))
  // What verifies tokens takes the same threads.
  await crypto.subtle.digest('SHA-256', new Uint8Array(8))
  expect(finished).toEqual([])
  await hashAs('cashier')
  expect(finished.length).toBeLessThan(5)
  await Promise.all(flood)
})
