import { randomBytes } from 'node:crypto'
import dns from 'node:dns/promises'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { agencySuffix, isReservedHost } from './hosts.ts'

const MAX_DOMAINS = 20

type DnsRecord = { type: 'TXT' | 'CNAME'; name: string; value: string }

function requireTarget({ settings }: Backend): string {
  if (settings.agencyDomainTarget) return settings.agencyDomainTarget
  throw new HttpError('not_configured', 'not_configured: custom domains need AGENCY_DOMAIN_TARGET.', 503)
}

export async function addDomain(backend: Backend, agencyId: string, host: string): Promise<void> {
  const target = requireTarget(backend)
  if (isReservedHost(backend.settings, host) || `.${host}`.endsWith(`.${agencySuffix(backend.settings)}`))
    throw new HttpError('reserved_host', 'This host name is reserved. Please choose another.')
  const held = await backend.database.query('select from agency_domains where agency_id = $1', [agencyId])
  if (held.length >= MAX_DOMAINS)
    throw new HttpError('too_many_domains', `An agency can have ${MAX_DOMAINS} domains.`)
  const records: DnsRecord[] = [
    { type: 'TXT', name: `_verify.${host}`, value: randomBytes(16).toString('hex') },
    { type: 'CNAME', name: host, value: target },
  ]
  const added = await backend.database.query(
    `insert into agency_domains (agency_id, host, kind, status, dcv_records)
     values ($1, $2, 'custom', 'pending', $3::text::jsonb) on conflict (host) do nothing returning id`,
    [agencyId, host, JSON.stringify(records)],
  )
  if (!added.length) throw new HttpError('host_taken', 'This domain has already been added.', 409)
}

/** A name without such a record has none; a failed lookup says nothing about it. */
const orNone = <Answer>(lookup: Promise<Answer[]>) =>
  lookup.catch((failure: NodeJS.ErrnoException): Answer[] => {
    if (failure.code === dns.NOTFOUND || failure.code === dns.NODATA) return []
    throw new HttpError('dns_unavailable', 'The DNS records could not be looked up. Please try again.', 502)
  })

/** By its addresses, since a zone's apex can't have a CNAME record. */
async function pointsAt(host: string, target: string): Promise<boolean> {
  const [found, ours] = await Promise.all([orNone(dns.resolve4(host)), orNone(dns.resolve4(target))])
  return found.length > 0 && found.every((address) => ours.includes(address))
}

async function statusOf(host: string, proof: DnsRecord, target: string) {
  const texts = (await orNone(dns.resolveTxt(proof.name))).map((chunks) => chunks.join(''))
  if (!texts.includes(proof.value)) return texts.length ? 'failed' : 'pending'
  return (await pointsAt(host, target)) ? 'active' : 'verifying'
}

/** A domain is active while its TXT record proves control and the host leads here. */
export async function refreshDomain(backend: Backend, agencyId: string, domainId: string): Promise<void> {
  const target = requireTarget(backend)
  const [domain] = await backend.database.query<{ host: string; dcv_records: DnsRecord[] | null }>(
    `select host, dcv_records from agency_domains where id = $1 and agency_id = $2 and kind = 'custom'`,
    [domainId, agencyId],
  )
  const proof = domain?.dcv_records?.find(({ type }) => type === 'TXT')
  if (!domain || !proof) throw new HttpError('not_found', 'There is no such domain.', 404)
  await backend.database.query('update agency_domains set status = $2 where id = $1', [
    domainId,
    await statusOf(domain.host, proof, target),
  ])
}

export async function removeDomain(backend: Backend, agencyId: string, domainId: string): Promise<void> {
  const removed = await backend.database.query(
    `delete from agency_domains where id = $1 and agency_id = $2 and kind = 'custom' returning id`,
    [domainId, agencyId],
  )
  if (!removed.length) throw new HttpError('not_found', 'There is no such domain.', 404)
}
