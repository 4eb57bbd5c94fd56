/*
 * Answers support ticket calls from three sorts of caller: a store's staff, an agency's members
 * and operators. The action in the raw body picks the branch, and each branch settles who is
 * calling before it checks the body against a schema of its own. Tickets and replies take one path
 * in both the store and the agency branch: look for a message already sent under the same id,
 * write, then mail, all within one transaction. The store branch also lists and restores deleted
 * records, through queries run as the caller.
 */
import { z } from 'zod'
import { agencyOfCaller, operatedAgencyId } from '../server/agencies/agency-of-caller.ts'
import { limit } from '../server/auth/limits.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  parseBody,
  requireUserId,
  storeOfCaller,
} from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'
import { createAgencyTicket, listAgencyTickets, replyAsAgency } from '../server/support/agency-tickets.ts'
import { noteAnswer, overseeTickets } from '../server/support/oversight.ts'
import { mailSupport, supportAddress } from '../server/support/support-mailbox.ts'
import {
  addMessage,
  createTicket,
  findSentMessage,
  listTickets,
  readTicket,
} from '../server/support/tickets.ts'

/** For each person. Replies are never limited, so that nobody is cut off in a conversation. */
const NEW_REQUESTS_IN_TEN_MINUTES = 20

/**
 * Trimmed before it is measured, so a message of blanks alone counts as empty and is refused.
 */
const message = z.string().trim().min(1).max(10_000, 'A message may have at most 10,000 characters.')

/**
 * Chosen by the sender and repeated on a resend, which is how findSentMessage recognises a message
 * that was stored before.
 */
const message_id = z.guid().optional()

const subject = z.string().trim().min(1).max(200, 'A summary may have at most 200 characters.')

/**
 * What store staff may send. Without `days`, list_deleted looks back 90 days; 0 or 91 is refused.
 */
const schema = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['list', 'refresh']) }),
  z.object({ action: z.literal('get'), ticket_id: z.string() }),
  z.object({
    action: z.literal('create'),
    subject,
    message,
    message_id,
    support_type: z.string().max(50).optional(),
  }),
  z.object({ action: z.literal('reply'), ticket_id: z.string(), message, message_id }),
  z.object({ action: z.literal('list_deleted'), days: z.int().min(1).max(90).default(90) }),
  z.object({ action: z.literal('restore'), entity_type: z.string(), audit_id: z.guid() }),
])

/**
 * Has to name the same actions as operatorSchema. One missing here would fall through to the store
 * branch, whose schema doesn't know it.
 */
const OPERATOR_ACTIONS = ['list_operator', 'answered_operator']

const AGENCY_ACTIONS = ['list_agency', 'list_agency_own', 'create_agency', 'reply_agency', 'answered_agency']

const answeredSchema = { ticket_id: z.string(), is_answered: z.boolean() }

const operatorSchema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('list_operator') }),
  z.object({ action: z.literal('answered_operator'), ...answeredSchema }),
])

/**
 * The two list actions carry no `message`, and answerAgency tells them from the writing actions by
 * that.
 */
const agencySchema = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['list_agency', 'list_agency_own']) }),
  z.object({ action: z.literal('create_agency'), subject, message, message_id }),
  z.object({ action: z.literal('reply_agency'), ticket_id: z.string(), message, message_id }),
  z.object({ action: z.literal('answered_agency'), ...answeredSchema }),
])

/** Every member who holds the support section reads and writes, whatever their role. */
async function answerAgency(call: EdgeCall) {
  const agencyId = await agencyOfCaller(call, await operatedAgencyId(call), 'support')
  const author = { agencyId, userId: requireUserId(call) }
  const body = parseBody(call, agencySchema)
  const { database } = call.backend
  // Comes before the test for `message`, because this action has none either and would be taken
  // for a list.
  if (body.action === 'answered_agency') {
    await noteAnswer(database, body, agencyId)
    return { success: true }
  }
  if (!('message' in body)) {
    const audience = body.action === 'list_agency' ? 'merchants' : 'own'
    return { tickets: await listAgencyTickets(database, agencyId, audience) }
  }
  // Counted under the same key as a store's new tickets, so one person's requests in both places
  // add up. A resent request counts too, since the limit comes before the search for a duplicate.
  if (body.action === 'create_agency')
    await limit(call.backend, `support ${author.userId}`, NEW_REQUESTS_IN_TEN_MINUTES)
  await database.transaction(async (inside) => {
    // A resend ends here with nothing written or mailed, and the caller still gets success.
    if (await findSentMessage(inside, author.userId, body.message_id)) return
    const number =
      body.action === 'create_agency'
        ? await createAgencyTicket(inside, author, body)
        : await replyAsAgency(inside, author, body.ticket_id, body)
    await mailSupport(call.backend, inside, { ...author, storeId: null }, { number, message: body.message })
  })
  return { success: true }
}

async function answerOperator(call: EdgeCall) {
  await requireOperator(call, 'support_desk')
  const body = parseBody(call, operatorSchema)
  const { database } = call.backend
  if (body.action === 'list_operator') return overseeTickets(database)
  // An operator acts for no agency, hence null where answerAgency passes its agency's id.
  await noteAnswer(database, body, null)
  return { success: true }
}

/** A store's support requests, open to all its staff, and its deleted records, by the caller's own rights. */
const manageSupportTickets: EdgeFunction = async (call) => {
  // Read from the raw body, as the schema depends on the answer. A missing action becomes the text
  // 'undefined', matches neither list and is refused by the store schema.
  if (OPERATOR_ACTIONS.includes(String(call.body.action))) return answerOperator(call)
  if (AGENCY_ACTIONS.includes(String(call.body.action))) return answerAgency(call)
  // Taken from the raw body because `schema` has no storeId, and Zod drops keys that it doesn't
  // know.
  const storeId = await storeOfCaller(call, call.body.storeId)
  const author = { storeId, userId: requireUserId(call) }
  const body = parseBody(call, schema)
  const { database } = call.backend

  switch (body.action) {
    case 'list':
    case 'refresh':
      return {
        tickets: await listTickets(database, storeId),
        is_read: (await supportAddress(call.backend, database, storeId)) !== null,
      }
    case 'get':
      return readTicket(database, storeId, body.ticket_id)
    case 'create':
      await limit(call.backend, `support ${author.userId}`, NEW_REQUESTS_IN_TEN_MINUTES)
      return {
        ticket: await database.transaction(async (inside) => {
          // A resend gets back what was found for the first attempt, in place of a second ticket.
          const sentMessage = await findSentMessage(inside, author.userId, body.message_id)
          if (sentMessage) return sentMessage
          const ticket = await createTicket(inside, author, body)
          const request = { number: ticket.frappe_ticket_id, message: body.message }
          await mailSupport(call.backend, inside, author, request)
          return ticket
        }),
      }
    case 'reply':
      await database.transaction(async (inside) => {
        if (await findSentMessage(inside, author.userId, body.message_id)) return
        await addMessage(inside, author, body.ticket_id, body.message, body.message_id)
        await mailSupport(call.backend, inside, author, { number: body.ticket_id, message: body.message })
      })
      return { success: true }
    case 'list_deleted': {
      // `to_json(…) #>> '{}'` turns the time into ISO text. The sort names `r.deleted_at` because
      // a bare `deleted_at` would mean that text and not the time itself.
      const deletions = await call.asCaller((inside) =>
        inside.query(
          `select audit_id, entity_type, label, to_json(deleted_at) #>> '{}' as deleted_at, true as restorable
           from list_restorable_rows($1, $2) r order by r.deleted_at desc`,
          [storeId, body.days],
        ),
      )
      return { deletions }
    }
    case 'restore': {
      const [result] = await call.asCaller((inside) =>
        inside.query<{ refusal: string | null }>(`select restore_row($1, $2, $3) ->> 'reason' as refusal`, [
          body.entity_type,
          storeId,
          body.audit_id,
        ]),
      )
      // A null reason means that the row was restored; any other text is passed on to the caller
      // with a 409.
      if (result?.refusal)
        throw new HttpError('not_restored', `Could not restore that one. ${result.refusal}`, 409)
      return { success: true }
    }
  }
}

export default manageSupportTickets
