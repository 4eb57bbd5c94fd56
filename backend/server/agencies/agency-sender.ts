import type { Backend } from '../backend.ts'
import { siteOf } from '../sites.ts'

/** What a mail in an agency's name needs: `renderMail({ ...letterhead, to, … })`, with links below `origin`. */
export async function agencySender(backend: Backend, agencyId: string) {
  const [agency] = await backend.database.query<{
    name: string
    logo: string | null
    reply_to: string | null
    from_address: string | null
    host: string | null
  }>(
    `select app.agency_name(a) as name, a.brand ->> 'logo_url' as logo, a.brand ->> 'support_email' as reply_to,
       (select sender from agency_domains where agency_id = a.id and status = 'active' and kind = 'custom'
          and lower(split_part(sender, '@', 2)) in (host, substring(host from '\\.(.+\\..+)')) limit 1) as from_address,
       (select host from agency_domains where agency_id = a.id and status = 'active'
        order by kind = 'custom' desc, created_at limit 1) as host
     from agencies a, jsonb_extract_path_text(a.brand, 'email', 'transactional_from') sender where a.id = $1`,
    [agencyId],
  )
  if (!agency) throw new Error('There is no such agency')
  // Until the agency is live its hosts don't serve its brand, and this is the platform's own address.
  const { origin, accent } = await siteOf(backend, agency.host && `https://${agency.host}`)
  const letterhead = {
    from: agency.name,
    // Only at a verified domain of the agency, or its parent: any other address could be a third party's.
    fromAddress: agency.from_address ?? undefined,
    logo: agency.logo ?? undefined,
    // Absent rather than undefined, which would hide the address that a caller falls back to.
    ...(agency.reply_to && { replyTo: agency.reply_to }),
    accent,
  }
  return { origin, letterhead }
}

/** For someone who knows the platform only under their agency's name, if they have one. */
export async function agencyOrPlatformSender(backend: Backend, agencyId: string | null) {
  if (agencyId) return agencySender(backend, agencyId)
  const { origin, name } = await siteOf(backend, null)
  return { origin, letterhead: { from: name } }
}

export async function senderToMerchant(backend: Backend, storeId: string) {
  const [store] = await backend.database.query<{ agency_id: string | null }>(
    'select agency_id from stores where id = $1',
    [storeId],
  )
  return agencyOrPlatformSender(backend, store?.agency_id ?? null)
}
