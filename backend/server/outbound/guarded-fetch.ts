import dns from 'node:dns'
import { isIP, type LookupFunction } from 'node:net'
import ipaddr from 'ipaddr.js'
import { Agent, fetch } from 'undici'
import type { Backend } from '../backend.ts'
import { isLoopback } from '../settings.ts'
import { boundedFetch, type OutboundRequest } from './bounded-fetch.ts'
import { OutboundError } from './outbound-error.ts'

type WithSettings = Pick<Backend, 'settings'>

const GLOBAL_IPV6 = ipaddr.parseCIDR('2000::/3')

function isPublicIp(text: string): boolean {
  const ip = ipaddr.process(text)
  return ip.range() === 'unicast' && (ip.kind() === 'ipv4' || ip.match(GLOBAL_IPV6))
}

const refuseAddress = (message: string) => new OutboundError('address_refused', message)
const notPublic = () => refuseAddress('The address must be on the public internet.')

/** The socket connects to the very addresses checked here, so a second DNS answer can't differ from the first. */
const publicLookup: LookupFunction = (hostname, options, done) => {
  dns.lookup(hostname, { ...options, all: true }, (error, addresses) => {
    if (error) return done(error, [])
    const [first] = addresses
    if (!first || !addresses.every(({ address }) => isPublicIp(address))) return done(notPublic(), [])
    return options.all ? done(null, addresses) : done(null, first.address, first.family)
  })
}

const publicOnly = new Agent({ connect: { lookup: publicLookup } })

const isAdmitted = ({ settings }: WithSettings, url: URL) =>
  settings.outboundLoopback && isLoopback(url.hostname) && /^https?:$/.test(url.protocol)

/** Rejects what is invalid from the text alone; call it when a URL is saved, to fail early. */
export function checkAddress(backend: WithSettings, address: unknown): URL {
  const text = address instanceof URL ? address.href : address
  if (typeof text !== 'string' || !URL.canParse(text)) throw refuseAddress('This is not a web address.')
  const url = new URL(text)
  if (url.username || url.password)
    throw refuseAddress('The address must not contain a user name or password.')
  if (isAdmitted(backend, url)) return url
  if (url.protocol !== 'https:') throw refuseAddress('The address must begin with https://.')
  const host = url.hostname.replace(/^\[|\]$/g, '')
  if (isIP(host) ? !isPublicIp(host) : /(^|\.)localhost\.?$/.test(host)) throw notPublic()
  return url
}

/** Fetches an address that somebody typed. Any status is returned; no response at all throws `OutboundError`. */
export async function guardedFetch(
  backend: WithSettings,
  address: string | URL,
  request: OutboundRequest = {},
): Promise<Response> {
  return boundedFetch(
    (next, hop) => {
      const url = checkAddress(backend, next)
      if (!isAdmitted(backend, url)) return fetch(url, { ...hop, dispatcher: publicOnly })
      // Stand-ins have no certificate, yet forms and tables take https addresses only.
      return fetch(url.href.replace(/^https:/, 'http:'), hop)
    },
    checkAddress(backend, address),
    { ...request, timeoutMs: request.timeoutMs ?? backend.settings.outboundTimeoutMs },
  )
}
