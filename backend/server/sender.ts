import { isIPv6 } from 'node:net'
import type { Context } from 'hono'
import type { Sender } from './database/sender.ts'

const LOOPBACK = /^(::1|(::ffff:)?127\.[\d.]+)$/

function remoteAddress(env: unknown): string | undefined {
  const { incoming } = (env ?? {}) as { incoming?: { socket?: { remoteAddress?: string } } }
  return incoming?.socket?.remoteAddress
}

/** Whether the request comes from this machine itself, and not through a proxy on it. */
export function isLocal(context: Context): boolean {
  const address = remoteAddress(context.env)
  return !!address && LOOPBACK.test(address) && !context.req.header('x-forwarded-for')
}

/** The /64 network of an IPv6 address: one subscriber has all of its addresses, and could use a new one each time. */
function networkOf(address: string): string {
  if (!isIPv6(address) || LOOPBACK.test(address) || /^::ffff:/i.test(address)) return address
  const [start = [], end] = address.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = end ? Array(8 - start.length - end.length).fill('0') : []
  return `${[...start, ...zeros, ...(end ?? [])].slice(0, 4).join(':')}::`
}

/** The client's IP address, of IPv6 its network. A forwarded one is trusted only from a proxy on this machine. */
export function senderOf(context: Context): string {
  const address = remoteAddress(context.env) ?? 'in-process'
  const forwarded = context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()
  return networkOf(forwarded && LOOPBACK.test(address) ? forwarded : address)
}

/** What others wait for at most while the embedded database works for somebody unknown. */
const STRANGER_MS = 800
/** After a start much of the database is still being compiled, and ordinary requests may take a second. */
const WARMING_MS = 60_000

/** The sender of a request as far as the network tells. Requests from within this process are its own. */
export function strangerOf(context: Context): Sender {
  const isLimited = remoteAddress(context.env) !== undefined && performance.now() > WARMING_MS
  return { name: senderOf(context), limitMs: isLimited ? STRANGER_MS : Number.POSITIVE_INFINITY }
}
