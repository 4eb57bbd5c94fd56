/*
 * Lets an agency list support requests, raise its own and reply to them. Message text is stored as
 * HTML through asHtml and turned back into plain text for the list. Each write changes the ticket
 * and its message in one SQL statement, so neither is stored without the other.
 */
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { OVERDUE, OWED_BY } from './oversight.ts'
import { asHtml } from './tickets.ts'

/**
 * The agencyId limits which requests can be replied to, while userId is only recorded as the
 * author. The caller must have matched the two.
 */
interface AgencyAuthor {
  agencyId: string
  userId: string
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' }

/**
 * Tags go before entities are decoded, so escaped angle brackets survive as text. Decoding is a
 * single pass: &amp;lt; becomes &lt; and no further. An opening bracket that is never closed is
 * kept. Five digits at most keep the number in the range of String.fromCodePoint.
 */
const asPlainText = (html: string) =>
  html
    .replace(/<br\s*\/?>|<\/p>/gi, '\n')
    .replace(/<[^>]*(>|$)/g, (tag, end) => (end ? '' : tag))
    .replace(/&(?:#(\d{1,5})|(\w+));/g, (entity, code, name) =>
      code ? String.fromCodePoint(Number(code)) : (ENTITIES[name] ?? entity),
    )
    .trim()

/** The requests of an agency's merchants, or its own to the platform. The opening message is no reply. */
export async function listAgencyTickets(database: Queries, agencyId: string, audience: 'merchants' | 'own') {
  // OVERDUE and OWED_BY refer to the alias t, so the ticket table must keep it. The lateral join
  // demands a null store_id, so merchants' requests come with last_reply null.
  const tickets = await database.query<{ last_reply: string | null }>(
    `select t.id, t.ticket_number::text as frappe_ticket_id, t.subject, t.status,
       case when t.status = 'Open' then ${OWED_BY} else t.escalation_reason end as escalation_reason,
       ${OVERDUE} as is_overdue, case when t.store_id is null then 'agency' else 'merchant' end as ticket_kind,
       s.store_name as merchant_name,
       reply.content as last_reply, to_json(reply.communication_date) #>> '{}' as last_reply_at,
       to_json(t.created_at) #>> '{}' as created_at, to_json(t.updated_at) #>> '{}' as updated_at
     from support_tickets t left join stores s on s.id = t.store_id left join lateral (
       select content, communication_date from support_ticket_messages
       where ticket_id = t.id and t.store_id is null and communication_date > t.created_at
       order by communication_date desc limit 1
     ) reply on true
     where t.environment = 'production'
       and ${audience === 'own' ? 't.agency_id = $1' : 't.store_id in (select id from stores where agency_id = $1)'}
     order by t.updated_at desc limit 10000`,
    [agencyId],
  )
  return tickets.map((ticket) => ({
    ...ticket,
    last_reply: ticket.last_reply && asPlainText(ticket.last_reply),
  }))
}

/** Returns the request's number. */
export async function createAgencyTicket(
  database: Queries,
  { agencyId, userId }: AgencyAuthor,
  request: { subject: string; message: string; message_id?: string },
): Promise<string> {
  // Postgres runs the message insert although the final select doesn't read from it.
  const [ticket] = await database.query<{ number: string }>(
    `with ticket as (insert into support_tickets (agency_id, raised_by, subject) values ($1, $2, $3)
       returning id, ticket_number::text as number),
     opening as (insert into support_ticket_messages (id, ticket_id, author_id, content)
       select coalesce($5, gen_random_uuid()), id, $2, $4 from ticket)
     select number from ticket`,
    [agencyId, userId, request.subject, asHtml(request.message), request.message_id ?? null],
  )
  if (!ticket) throw new Error('the request was not stored')
  return ticket.number
}

/** Only on the agency's own requests; a reply reopens one. Returns the request's number. */
export async function replyAsAgency(
  database: Queries,
  { agencyId, userId }: AgencyAuthor,
  number: string,
  { message, message_id }: { message: string; message_id?: string },
): Promise<string> {
  // An unknown number, or another agency's, updates no row, so the insert has nothing to select
  // from and the empty result becomes the 404.
  const newMessages = await database.query(
    `with ticket as (update support_tickets set status = 'Open', updated_at = now()
       where agency_id = $1 and ticket_number::text = $2 returning id)
     insert into support_ticket_messages (id, ticket_id, author_id, content)
     select coalesce($5, gen_random_uuid()), id, $3, $4 from ticket returning id`,
    [agencyId, number, userId, asHtml(message), message_id ?? null],
  )
  if (!newMessages.length) throw new HttpError('not_found', 'This request does not exist.', 404)
  return number
}
