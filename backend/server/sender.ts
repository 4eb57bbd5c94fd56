import { isIP, isIPv6 } from 'node:net'
import type { Context } from 'hono'
import type { Sender } from './database/sender.ts'
import type { Settings } from './settings.ts'

type Trust = Pick<Settings, 'trustedProxies'>

interface Connection {
  incoming?: { socket?: { remoteAddress?: string } }
  outgoing?: { writableFinished: boolean; destroyed: boolean }
}

const LOOPBACK = /^(::1|(::ffff:)?127\.[\d.]+)$/

function remoteAddress(env: unknown): string | undefined {
  return (env as Connection | undefined)?.incoming?.socket?.remoteAddress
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

const isTrusted = (address: string, { trustedProxies }: Trust) =>
  isIP(address) > 0 && trustedProxies.check(address, isIPv6(address) ? 'ipv6' : 'ipv4')

/** Some proxies add the port, which differs from one connection to the next. */
const withoutPort = (address: string) => address.replace(/^(?:\[(.+)\]|([\d.]+)):\d+$/, '$1$2')

/**
 * The client's IP address, of IPv6 its network. Each proxy adds whom it was asked by, and anybody can send a list of
 * their own: it counts as far back as trusted proxies have written it.
 */
export function senderOf(context: Context, settings: Trust): string {
  const address = remoteAddress(context.env)
  if (!address) return 'in-process'
  const forwardedAddresses = context.req.header('x-forwarded-for')?.split(',') ?? []
  const hops = [...forwardedAddresses.map((hop) => withoutPort(hop.trim())).filter(Boolean), address]
  return networkOf(hops.findLast((hop) => !isTrusted(hop, settings)) ?? hops[0] ?? address)
}

/** What others wait for at most while the embedded database works for somebody unknown. */
const STRANGER_MS = 800
/** After a start much of the database is still being compiled, and ordinary requests may take a second. */
const WARMING_MS = 60_000
let firstRequest: number | undefined

/** The sender of a request as far as the network tells. Requests from within this process are its own. */
export function strangerOf(context: Context, settings: Trust): Sender {
  // An update of the database may have taken minutes before it.
  firstRequest ??= performance.now()
  const isLimited = remoteAddress(context.env) !== undefined && performance.now() - firstRequest > WARMING_MS
  const { outgoing } = (context.env ?? {}) as Connection
  return {
    name: senderOf(context, settings),
    limitMs: isLimited ? STRANGER_MS : Number.POSITIVE_INFINITY,
    isAnswered: outgoing && (() => outgoing.writableFinished || outgoing.destroyed),
  }
}
