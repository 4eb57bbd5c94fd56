import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'

/** An open request is overdue once it has waited a day for an answer. */
export const OVERDUE = `(t.status = 'Open' and t.updated_at < app.now() - interval '24 hours')`

/** Who has to answer: as the helpdesk says, else whoever the request was mailed to. */
export const OWED_BY = `coalesce(t.escalation_reason,
  case when app.agency_support_address(t.store_id) is null then 'platform_fault' else 'merchant_operational' end)`

/**
 * Answers go out by email, so whoever sent one notes it here. The next message of the request's author opens it again. An
 * agency notes it for its merchants alone.
 */
export async function noteAnswer(
  database: Queries,
  { ticket_id, is_answered }: { ticket_id: string; is_answered: boolean },
  agencyId: string | null,
): Promise<void> {
  const notedRequests = await database.query(
    `update support_tickets set updated_at = now(), status = case when $2 then 'Replied' else 'Open' end,
       resolver_kind = case when $2 then case when $3::uuid is null then 'agent' else 'agency' end end
     where ticket_number::text = $1 and status in ('Open', 'Replied')
       and ($3::uuid is null or store_id in (select id from stores where agency_id = $3)) returning id`,
    [ticket_id, is_answered, agencyId],
  )
  if (!notedRequests.length)
    throw new HttpError('not_found', 'This request does not exist or is closed.', 404)
}

/** The requests of all stores and agencies, open ones first, who resolved those of the last 30 days, and how many are overdue. */
export async function overseeTickets(database: Queries) {
  const tickets = await database.query(
    `select t.id, t.ticket_number::text as frappe_ticket_id, t.subject, t.status,
       case when t.store_id is null then 'agency' else 'merchant' end as ticket_kind,
       coalesce(s.store_name, a.name) as sender_name, coalesce(t.agency_id, s.agency_id) as agency_id, t.escalation_reason,
       t.resolver_kind, t.resolver_email, ${OVERDUE} as is_overdue,
       case when ${OWED_BY} = 'platform_fault' then 'mv' else 'agency' end as owed_by,
       (extract(epoch from app.now() - t.updated_at) / 3600)::float8 as hours_waiting,
       to_json(t.created_at) #>> '{}' as created_at
     from support_tickets t left join stores s on s.id = t.store_id left join agencies a on a.id = t.agency_id where t.environment = 'production'
     order by t.status = 'Open' desc, t.created_at desc limit 10000`,
  )
  const attribution = await database.query(
    `select resolver_kind, count(*)::integer as resolved_count from support_tickets
     where environment = 'production' and status in ('Resolved', 'Closed')
       and updated_at > app.now() - interval '30 days'
     group by resolver_kind`,
  )
  const [overdue] = await database.query<{ breaches: number }>(
    `select count(*)::integer as breaches from support_tickets t where environment = 'production' and ${OVERDUE}`,
  )
  return { tickets, attribution, breaches: overdue?.breaches ?? 0 }
}
