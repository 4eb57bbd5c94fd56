/*
 * Checks how senderOf names the client of a request, through a small app that answers with that
 * name. The remote address is handed in as the environment of app.request, where a real server
 * would have its socket.
 */
import { Hono } from 'hono'
import { expect, test } from 'vitest'
import { senderOf } from './sender.ts'
import { readSettings } from './settings.ts'

const settings = readSettings({ TRUSTED_PROXIES: '10.1.0.0/16, 2001:db8:ff::5' })
const app = new Hono().get('/', (c) => c.text(senderOf(c, settings)))
const senderFrom = async (remoteAddress: string, forwarded?: string) => {
  const headers = forwarded ? { 'x-forwarded-for': forwarded } : undefined
  return (await app.request('/', { headers }, { incoming: { socket: { remoteAddress } } })).text()
}

// Addresses in one IPv6 /64 share a name: 2001:db8::2:0:0:1 expands to 2001:db8:0:0:2:0:0:1, the
// same network as 2001:db8::1. Mapped IPv4 addresses stay whole.
test.each([
  ['2001:db8:1:2:aaaa::1', '2001:db8:1:2:bbbb:1:2:3', true],
  ['2001:db8::1', '2001:db8::2:0:0:1', true],
  ['2001:db8:1:2::1', '2001:db8:1:3::1', false],
  ['::ffff:203.0.113.1', '::ffff:203.0.113.2', false],
  ['203.0.113.1', '203.0.113.2', false],
])('%s and %s share their limits: %s', async (one, other, isSame) => {
  expect((await senderFrom(one)) === (await senderFrom(other))).toBe(isSame)
})

test.each([
  ['a proxy on this machine', '::ffff:127.0.0.1', '8.8.8.8, 203.0.113.7', '203.0.113.7'],
  ['a load balancer on another', '10.1.2.3', '8.8.8.8, 203.0.113.7', '203.0.113.7'],
  ['one behind another', '2001:db8:ff::5', '203.0.113.7, 10.1.2.3', '203.0.113.7'],
  ['one that adds ports', '10.1.2.3', '203.0.113.7:52011', '203.0.113.7'],
  ['anybody else', '203.0.113.1', '8.8.8.8', '203.0.113.1'],
  ['anybody else through it', '10.1.2.3', '10.1.9.9, 203.0.113.1', '203.0.113.1'],
])('of what %s forwards, only what trusted proxies wrote counts', async (_, from, forwarded, sender) => {
  expect(await senderFrom(from, forwarded)).toBe(sender)
})
