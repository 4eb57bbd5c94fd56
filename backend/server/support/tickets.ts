/*
 * Keeps a store's support requests, from opening one to reading its messages. Lookups by number go
 * through findTicket, which ties them to the store, so reading or adding a message ends in a 404
 * before any message is touched. A new request gets its opening text through addMessage, like any
 * later message. The writes take several statements, which stand or fall together only if the
 * caller runs them in one transaction.
 */
import { escapeHtml } from '../../../src/foundation/text/html.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'

/**
 * The column names carry no alias, so joining a table that shares one of them would make it
 * ambiguous. The dates come out as ISO text.
 */
const TICKET = `id, ticket_number::text as frappe_ticket_id, subject, status, resolver_kind,
  to_json(created_at) #>> '{}' as created_at, to_json(updated_at) #>> '{}' as updated_at`

type Ticket = { id: string; frappe_ticket_id: string }

export interface Author {
  storeId: string
  userId: string
}

/**
 * Escaping has to come first, or the inserted line breaks would be escaped too and show as text.
 */
export const asHtml = (text: string) => escapeHtml(text).replace(/\r?\n/g, '<br>')

/**
 * The alias in the order matters: a bare updated_at would mean the text column of the output, not
 * the timestamp.
 */
export const listTickets = (database: Queries, storeId: string) =>
  database.query<Ticket>(
    `select ${TICKET} from support_tickets t where store_id = $1 and environment = 'production'
     order by t.updated_at desc limit 1000`,
    [storeId],
  )

/**
 * Another store's number gives the same 404 as one that doesn't exist.
 */
async function findTicket(database: Queries, storeId: string, number: string): Promise<Ticket> {
  const [ticket] = await database.query<Ticket>(
    `select ${TICKET} from support_tickets where store_id = $1 and ticket_number::text = $2`,
    [storeId, number],
  )
  if (!ticket) throw new HttpError('not_found', 'This request does not exist.', 404)
  return ticket
}

export async function readTicket(database: Queries, storeId: string, number: string) {
  const ticket = await findTicket(database, storeId, number)
  const messages = await database.query(
    `select id, sent_or_received, content, to_json(communication_date) #>> '{}' as communication_date
     from support_ticket_messages m where store_id = $1 and ticket_id = $2 order by m.communication_date`,
    [storeId, ticket.id],
  )
  return { ticket, messages }
}

/** The form gives each message its id: one that is sent again, since its response was lost, is here already. */
export async function findSentMessage(
  inside: Queries,
  userId: string,
  id: string | undefined,
): Promise<Ticket | undefined> {
  // Without an id the comparison is with null, which matches nothing, so the result is undefined.
  // An id used by another author isn't found either.
  const [ticket] = await inside.query<Ticket>(
    `select ${TICKET} from support_tickets
     where id = (select ticket_id from support_ticket_messages where id = $1 and author_id = $2)`,
    [id ?? null, userId],
  )
  return ticket
}

/** A message of the merchant's also reopens the request. */
export async function addMessage(
  inside: Queries,
  { storeId, userId }: Author,
  number: string,
  text: string,
  messageId?: string,
) {
  const { id } = await findTicket(inside, storeId, number)
  // The update runs although the insert never refers to it.
  await inside.query(
    `with reopened as (update support_tickets set status = 'Open', updated_at = now() where id = $2)
     insert into support_ticket_messages (id, store_id, ticket_id, author_id, content)
     values (coalesce($5, gen_random_uuid()), $1, $2, $3, $4)`,
    [storeId, id, userId, asHtml(text), messageId ?? null],
  )
}

/** Stores the request and queues the confirmation to whoever raised it. */
export async function createTicket(
  inside: Queries,
  author: Author,
  request: { subject: string; message: string; message_id?: string; support_type?: string },
): Promise<Ticket> {
  const [ticket] = await inside.query<Ticket>(
    `insert into support_tickets (store_id, raised_by, subject, support_type) values ($1, $2, $3, $4)
     returning ${TICKET}`,
    [author.storeId, author.userId, request.subject, request.support_type ?? null],
  )
  if (!ticket) throw new Error('the request was not stored')
  // This looks the request up again by number, so it must run where the insert above is already
  // visible.
  await addMessage(inside, author, ticket.frappe_ticket_id, request.message, request.message_id)
  const letter = {
    subject: `We have your request #${ticket.frappe_ticket_id}: ${request.subject}`,
    text: [
      'Thank you for writing to us. We will answer you by email. This is what you sent:',
      request.message,
    ],
    button: { label: 'View your requests', url: '/settings/support' },
  }
  // The address is read from the user's row here. If there is no such row, no mail is queued and
  // no error is raised.
  await inside.query(
    `select app.queue_mail($2::text::jsonb || jsonb_build_object('to', email), store => $3)
     from users where id = $1`,
    [author.userId, JSON.stringify(letter), author.storeId],
  )
  return ticket
}
