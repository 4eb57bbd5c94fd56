import { z } from 'zod'
import type { Queries } from '../database/database.ts'

/** The notifications of one event that were raised together, with the first few of their records. */
export const alertSchema = z.object({ event: z.string(), count: z.number(), recordIds: z.array(z.string()) })
export type Alert = z.infer<typeof alertSchema>

interface Subject {
  path: string
  /** The query parameter that opens one record there. */
  parameter?: string
  /** Selects a `name` for each record of the store $1 among the ids $2. */
  names?: string
}

const named = (table: string, name: string) =>
  `select ${name} as name from ${table} where store_id = $1 and id = any (string_to_array($2, ',')::uuid[]) order by 1`

const ORDER = { path: '/orders', parameter: 'order', names: named('online_orders', 'order_number') }
const RETURN = { path: '/returns', parameter: 'return', names: named('returns', 'return_number') }
const PRODUCT = { path: '/inventory', names: named('products', 'name') }
const THREAD = { path: '/ecommerce?section=messaging', parameter: 'thread' }
const REVIEW = { path: '/ecommerce?section=reviews' }
const integration = (section: string) => ({ path: `/integrations?section=${section}` })
const EXTENSION = integration('extensions')
const CHANNEL = integration('sales-channels')
const AD_CHANGE = { ...integration('google-ads'), names: named('ads_write_log', 'summary') }
const WORKFLOW = { path: '/settings/workflows' }

// biome-ignore format: one event a line.
const EVENTS: Record<string, [title: string, sentence: string, subject: Subject]> = {
  order_received: ['New order', 'A shopper placed an order.', ORDER],
  payment_received: ['Payment received', 'An order was paid.', ORDER],
  high_value_order: ['High-value order', 'An order above your usual size came in.', ORDER],
  payment_failed: ['Payment failed', 'A shopper’s payment attempt failed.', ORDER],
  order_status_changed: ['Order updated', 'The status or payment of an order has changed.', ORDER],
  return_requested: ['Return requested', 'A return is awaiting your approval.', RETURN],
  message_first: ['New customer message', 'A customer started a new conversation.', THREAD],
  message_unreplied: ['Unanswered message', 'A customer is still waiting for a reply.', THREAD],
  thread_escalated: ['Conversation escalated', 'A conversation was escalated.', THREAD],
  new_review: ['New review', 'A shopper left a review.', REVIEW],
  low_review: ['Low-star review', 'A 1–2 star review needs your attention.', REVIEW],
  new_customer: ['New customer', 'A shopper created an account.', { path: '/customers' }],
  low_stock: ['Low stock', 'Stock has dropped to its threshold.', PRODUCT],
  out_of_stock: ['Out of stock', 'The last unit is gone.', PRODUCT],
  feed_sync_failed: ['Product feed sync failed', 'A scheduled catalog import didn’t complete.', integration('catalog-sync')],
  channel_sync_failed: ['Sales-channel sync failed', 'A sales-channel sync reported problems.', CHANNEL],
  integration_disconnected: ['Integration disconnected', 'A connected app’s sign-in expired and needs reconnecting.', integration('marketing')],
  extension_auto_disabled: ['Automation switched off', 'An extension failed repeatedly and was switched off.', EXTENSION],
  extension_security_patched: ['Security fix applied to an automation', 'Something that put your account at risk was corrected.', EXTENSION],
  extension_audit_findings: ['Automation review suggestions', 'Something in your automations needs a decision from you.', EXTENSION],
  workflow_action_taken: ['Workflow made a change', 'A standing workflow changed something in your store.', WORKFLOW],
  ads_budget_changed: ['Ad budget adjusted', 'An advertising rule changed the spend on a campaign.', AD_CHANGE],
  ads_campaign_paused: ['Campaign paused', 'An advertising rule paused a campaign.', AD_CHANGE],
  ads_change_held: ['Ad change held back', 'It is above your limits and waits for your approval, under Automations.', AD_CHANGE],
  ads_routine_action: ['Advertising housekeeping', 'An advertising rule did routine upkeep.', AD_CHANGE],
  daily_summary: ['Daily summary', 'Your daily store summary is ready.', { path: '/reports' }],
}

/** The words and the page of an alert; null for an event that isn't sent out. */
export async function describeAlert(database: Queries, storeId: string, { event, count, recordIds }: Alert) {
  const known = EVENTS[event]
  if (!known) return null
  const [title, sentence, { path, parameter, names }] = known
  const records = names ? await database.query<{ name: string }>(names, [storeId, recordIds.join()]) : []
  const listed = records.map(({ name }) => name).join(', ')
  const more = count > recordIds.length ? ` and ${count - recordIds.length} more` : ''
  const [recordId] = recordIds
  const opensRecord = parameter && recordId && count === 1
  return {
    title: count > 1 ? `${title} (${count})` : [title, listed].filter(Boolean).join(': '),
    body: count > 1 && listed ? `${listed}${more}.` : sentence,
    path: opensRecord ? `${path}${path.includes('?') ? '&' : '?'}${parameter}=${recordId}` : path,
  }
}
