/*
 * Keeps the custom domains of agencies in step with DNS. `addDomain` stores a pending row with the
 * records to set; `refreshDomain`, on request, and `checkDomains`, in batches, then pass rows to
 * `checkDomain`, which alone decides and stores the status. Several agencies may list the same
 * host, but only one may be active on it, and proof by TXT record settles who. Failed lookups
 * surface as `HttpError`, so they change no status.
 */
import { randomBytes } from 'node:crypto'
import dns from 'node:dns/promises'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { agencySuffix, isReservedHost } from './hosts.ts'

const MAX_DOMAINS = 20

type DnsRecord = { type: 'TXT' | 'CNAME'; name: string; value: string }

function requireTarget({ settings }: Backend): string {
  if (settings.agencyDomainTarget) return settings.agencyDomainTarget
  throw new HttpError('not_configured', 'not_configured: custom domains need AGENCY_DOMAIN_TARGET.', 503)
}

const hostTaken = () => new HttpError('host_taken', 'This domain has already been added.', 409)

export async function addDomain(backend: Backend, agencyId: string, host: string): Promise<void> {
  const target = requireTarget(backend)
  // The dot in front of both sides matches the suffix itself and names below it, but not a name
  // that merely ends in the same letters: with `example.com`, `a.example.com` is reserved and
  // `myexample.com` is not.
  if (isReservedHost(backend.settings, host) || `.${host}`.endsWith(`.${agencySuffix(backend.settings)}`))
    throw new HttpError('reserved_host', 'This host name is reserved. Please choose another.')
  const ownDomains = await backend.database.query('select from agency_domains where agency_id = $1', [
    agencyId,
  ])
  if (ownDomains.length >= MAX_DOMAINS)
    throw new HttpError('too_many_domains', `An agency can have ${MAX_DOMAINS} domains.`)
  // An active holder blocks the host only while its TXT record is still there. Otherwise the
  // newcomer may add it and compete by proving control.
  const holder = await activeHolder(backend, host)
  if (holder && (await proofState(holder)) === 'proven') throw hostTaken()
  const records: DnsRecord[] = [
    { type: 'TXT', name: `_verify.${host}`, value: randomBytes(16).toString('hex') },
    { type: 'CNAME', name: host, value: target },
  ]
  // The conflict covers one agency adding a host twice; no returned row means just that. Rows of
  // other agencies for the same host don't conflict.
  const newDomains = await backend.database.query(
    `insert into agency_domains (agency_id, host, kind, status, dcv_records)
     values ($1, $2, 'custom', 'pending', $3::text::jsonb)
     on conflict (agency_id, host) do nothing returning id`,
    [agencyId, host, JSON.stringify(records)],
  )
  if (!newDomains.length) throw hostTaken()
}

/** A name without such a record has none; a failed lookup says nothing about it. */
const orNone = <Answer>(lookup: Promise<Answer[]>) =>
  lookup.catch((failure: NodeJS.ErrnoException): Answer[] => {
    // Only these two codes mean that there is no record. Treating a timeout as an empty answer
    // would take working domains offline.
    if (failure.code === dns.NOTFOUND || failure.code === dns.NODATA) return []
    throw new HttpError('dns_unavailable', 'The DNS records could not be looked up. Please try again.', 502)
  })

/** By its CNAME record, or by its addresses, since a zone's apex can't have one. */
async function pointsAt(host: string, target: string): Promise<boolean> {
  if ((await orNone(dns.resolveCname(host))).includes(target)) return true
  const [hostAddresses, ours] = await Promise.all([orNone(dns.resolve4(host)), orNone(dns.resolve4(target))])
  // Every address must belong to the target, so one foreign address among ours is a no. The length
  // check is needed because `every` is true for an empty list.
  return hostAddresses.length > 0 && hostAddresses.every((address) => ours.includes(address))
}

interface Domain {
  id: string
  host: string
  dcv_records: DnsRecord[] | null
  status: string
}

const proofOf = ({ dcv_records }: Domain) => dcv_records?.find(({ type }) => type === 'TXT')

/**
 * No TXT record at all is `pending`, since it may still be added; other values without the right
 * one are `failed`. A long TXT value arrives in chunks, which have to be joined before comparing.
 */
async function proofState(domain: Domain): Promise<'proven' | 'pending' | 'failed'> {
  const proof = proofOf(domain)
  if (!proof) return 'failed'
  const texts = (await orNone(dns.resolveTxt(proof.name))).map((chunks) => chunks.join(''))
  if (texts.includes(proof.value)) return 'proven'
  return texts.length ? 'failed' : 'pending'
}

/** The agency that this host serves now. */
async function activeHolder({ database }: Backend, host: string): Promise<Domain | undefined> {
  const [holder] = await database.query<Domain>(
    `select id, host, dcv_records, status from agency_domains where host = $1 and status = 'active'`,
    [host],
  )
  return holder
}

const tellOfLoss = (database: Queries, { id, host }: Domain) =>
  database.query(
    `select app.mail_agency(agency_id, 'branding', $2::text::jsonb) from agency_domains where id = $1`,
    [
      id,
      JSON.stringify({
        subject: `${host} no longer leads to your platform`,
        text: [
          'Its DNS records have changed, so your merchants and their customers can’t reach you there. Your included address still works, and links in mails no longer name this one.',
          'Add the DNS records that your Domains page shows again. The domain is checked every ten minutes.',
        ],
        button: { label: 'Open Domains', url: '/agency/domains' },
      }),
    ],
  )

/**
 * A domain becomes active once its TXT record proves control and the host leads here. People then tidy the TXT record
 * away, so it stays active while it leads here, until another agency proves control (`isContested`).
 */
async function checkDomain(
  backend: Backend,
  domain: Domain,
  target: string,
  isContested = false,
): Promise<void> {
  const proof = await proofState(domain)
  // Without proof, only a domain that is active and uncontested goes on to the address lookup.
  const keeps = proof === 'proven' || (domain.status === 'active' && !isContested)
  const leadsHere = keeps && (await pointsAt(domain.host, target))
  // Proven but pointing elsewhere gives `verifying`. An active domain that has lost its TXT record
  // and points elsewhere falls to `pending`, or to `failed` if other TXT values are there.
  const status = leadsHere ? 'active' : proof === 'proven' ? 'verifying' : proof
  if (status === 'active' && domain.status !== 'active') {
    const holder = await activeHolder(backend, domain.host)
    // The holder is checked as contested, so it keeps the host only with its own TXT record in
    // place. This goes one level deep, as the holder is already active and skips this branch.
    if (holder) await checkDomain(backend, holder, target, true)
  }
  await backend.database.transaction(async (inside) => {
    // Locks all rows of the host, in id order so that two checks can't deadlock. The update then
    // sees whether another row is active and settles for `verifying` if so.
    const stored = await inside.query<{ id: string; status: string }>(
      'select id, status from agency_domains where host = $1 order by id for update',
      [domain.host],
    )
    await inside.query(
      `update agency_domains d set status = case when $2 = 'active' and exists (
         select from agency_domains where host = d.host and status = 'active' and id <> d.id) then 'verifying' else $2 end
       where id = $1`,
      [domain.id, status],
    )
    // Goes by the status read under the lock, because `domain` may be out of date by now. That way
    // one loss is reported once, even if two checks overlap.
    const wasActive = stored.some((row) => row.id === domain.id && row.status === 'active')
    if (wasActive && status !== 'active') await tellOfLoss(inside, domain)
  })
}

export async function refreshDomain(backend: Backend, agencyId: string, domainId: string): Promise<void> {
  const target = requireTarget(backend)
  const [domain] = await backend.database.query<Domain>(
    `select id, host, dcv_records, status from agency_domains where id = $1 and agency_id = $2 and kind = 'custom'`,
    [domainId, agencyId],
  )
  // A row without a TXT entry could never be proven, so it is treated as absent.
  if (!domain || !proofOf(domain)) throw new HttpError('not_found', 'There is no such domain.', 404)
  await checkDomain(backend, domain, target)
}

const CHECKED_AT_ONCE = 50

/** Looks up the domains that weren't for ten minutes, those in use first. */
export async function checkDomains(backend: Backend): Promise<void> {
  const { agencyDomainTarget } = backend.settings
  if (!agencyDomainTarget) return
  // The time is stamped before the lookups, so a domain whose lookup fails also waits ten minutes.
  // A domain never checked counts from its creation. `desc` puts active ones first, as true sorts
  // after false.
  const due = await backend.database.query<Domain>(
    `update agency_domains set checked_at = app.now() where id in (
       select id from agency_domains
       where kind = 'custom' and coalesce(checked_at, created_at) <= app.now() - interval '10 minutes'
       order by status = 'active' desc, checked_at nulls first limit $1)
     returning id, host, dcv_records, status`,
    [CHECKED_AT_ONCE],
  )
  const isActive = ({ status }: Domain) => status === 'active'
  // Who wants a host may take it from the agency that has it, whose own check is over by then.
  for (const domains of [due.filter(isActive), due.filter((domain) => !isActive(domain))]) {
    // What can't be looked up now keeps its status until the next time.
    const checks = await Promise.allSettled(
      domains.map((domain) => checkDomain(backend, domain, agencyDomainTarget)),
    )
    // Looked at once the whole group has settled, so one unexpected error doesn't cut off the
    // checks beside it, though it does stop the next group.
    for (const check of checks)
      if (check.status === 'rejected' && !(check.reason instanceof HttpError)) throw check.reason
  }
}

/**
 * The condition on `kind` keeps an agency from deleting its included address.
 */
export async function removeDomain(backend: Backend, agencyId: string, domainId: string): Promise<void> {
  const removedDomains = await backend.database.query(
    `delete from agency_domains where id = $1 and agency_id = $2 and kind = 'custom' returning id`,
    [domainId, agencyId],
  )
  if (!removedDomains.length) throw new HttpError('not_found', 'There is no such domain.', 404)
}
