import { Hono } from 'hono'
import { expect, test } from 'vitest'
import { senderOf } from './sender.ts'

const app = new Hono().get('/', (c) => c.text(senderOf(c)))
const senderFrom = async (remoteAddress: string, forwarded?: string) => {
  const headers = forwarded ? { 'x-forwarded-for': forwarded } : undefined
  return (await app.request('/', { headers }, { incoming: { socket: { remoteAddress } } })).text()
}

test.each([
  ['2001:db8:1:2:aaaa::1', '2001:db8:1:2:bbbb:1:2:3', true],
  ['2001:db8::1', '2001:db8::2:0:0:1', true],
  ['2001:db8:1:2::1', '2001:db8:1:3::1', false],
  ['::ffff:203.0.113.1', '::ffff:203.0.113.2', false],
  ['203.0.113.1', '203.0.113.2', false],
])('%s and %s share their limits: %s', async (one, other, isSame) => {
  expect((await senderFrom(one)) === (await senderFrom(other))).toBe(isSame)
})

test('a forwarded address counts only from a proxy on this machine', async () => {
  expect(await senderFrom('127.0.0.1', '8.8.8.8, 203.0.113.7')).toBe('203.0.113.7')
  expect(await senderFrom('203.0.113.1', '8.8.8.8')).toBe('203.0.113.1')
})
