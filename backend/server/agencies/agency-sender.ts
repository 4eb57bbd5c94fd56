import type { Backend } from '../backend.ts'
import { siteOf } from '../sites.ts'

/** What a mail in an agency's name needs: `renderMail({ ...letterhead, to, … })`, with links below `origin`. */
export async function agencySender(backend: Backend, agencyId: string) {
  const [agency] = await backend.database.query<{
    name: string
    logo: string | null
    reply_to: string | null
    host: string | null
  }>(
    `select app.agency_name(a) as name, a.brand ->> 'logo_url' as logo, a.brand ->> 'support_email' as reply_to,
       (select host from agency_domains where agency_id = a.id and status = 'active'
        order by kind = 'custom' desc, created_at limit 1) as host
     from agencies a where a.id = $1`,
    [agencyId],
  )
  if (!agency) throw new Error('There is no such agency')
  // Until the agency is live its hosts don't serve its brand, and this is the platform's own address.
  const { origin, accent } = await siteOf(backend, agency.host && `https://${agency.host}`)
  const letterhead = {
    from: agency.name,
    logo: agency.logo ?? undefined,
    replyTo: agency.reply_to || undefined,
    accent,
  }
  return { origin, letterhead }
}
