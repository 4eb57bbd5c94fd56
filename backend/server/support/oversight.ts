import type { Queries } from '../database/database.ts'

/** An open request is overdue once it has waited a day for an answer. */
export const OVERDUE = `(t.status = 'Open' and t.updated_at < app.now() - interval '24 hours')`

/** The requests of all stores and agencies, open ones first, who resolved those of the last 30 days, and how many are overdue. */
export async function overseeTickets(database: Queries) {
  const tickets = await database.query(
    `select t.id, t.ticket_number::text as frappe_ticket_id, t.subject, t.status,
       case when t.store_id is null then 'agency' else 'merchant' end as ticket_kind,
       coalesce(t.agency_id, s.agency_id) as agency_id, t.escalation_reason,
       t.resolver_kind, t.resolver_email, ${OVERDUE} as is_overdue,
       case when s.agency_id is null or t.escalation_reason = 'platform_fault' then 'mv' else 'agency' end as owed_by,
       (extract(epoch from app.now() - t.updated_at) / 3600)::float8 as hours_waiting,
       to_json(t.created_at) #>> '{}' as created_at
     from support_tickets t left join stores s on s.id = t.store_id where t.environment = 'production'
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
