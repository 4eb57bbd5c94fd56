/*
 * Wraps the backend calls for customer messages: sender accounts, test messages, templates and the
 * activity log. They all go through `configure`, which names the action and the store. Saving a
 * sender or sending a test also checks the success flag in the answer and throws without it, while
 * the other calls rely on the connector to report a failure.
 */
import { queryOptions } from '@tanstack/react-query'
import type { ActivityEntry } from '../activity-text'
import { callConnector } from '../call-connector'

export type Channel = 'email' | 'sms'

export interface TemplateChannel {
  channel: Channel
  subject: string | null
  body: string
  enabled: boolean
  /**
   * Controls the "Customized" badge and whether a reset is offered.
   */
  is_custom: boolean
}

export interface MessageTemplate {
  trigger_key: string
  label: string
  variables: string[]
  channels: TemplateChannel[]
}

interface NotificationActivityEntry extends ActivityEntry {
  trigger_key: string
  channel: Channel
  provider?: string | null
}

export interface ResendDetails {
  api_key: string
  from_email: string
  from_name: string
  reply_to: string | null
}

/**
 * A template is identified by both parts together, as one trigger can have an e-mail and an SMS
 * version.
 */
type TemplateKey = { trigger_key: string; channel: Channel }

/**
 * `action` and `store_id` come after the spread, so a field of the same name can't redirect the
 * call to another action or store.
 */
const configure = <Answer>(storeId: string, action: string, fields = {}, options = {}) =>
  callConnector<Answer>(storeId, 'notifications-config', { ...fields, action, store_id: storeId }, options)

async function saveSender(storeId: string, action: string, fields: object): Promise<void> {
  // Used twice: as the connector's fallback text, and for an answer that arrives without `saved`.
  const fallback = 'Could not save'
  if (!(await configure<{ saved?: boolean }>(storeId, action, fields, { fallback })).saved)
    throw new Error(fallback)
}

export const saveTwilio = (
  storeId: string,
  account: Record<'account_sid' | 'auth_token' | 'from_number', string>,
) => saveSender(storeId, 'save_twilio', account)

export const saveResend = (storeId: string, details: ResendDetails) =>
  saveSender(storeId, 'save_resend', details)

/**
 * The provider becomes part of the action, so 'twilio' calls `disconnect_twilio`.
 */
export const disconnectSender = (storeId: string, provider: 'twilio' | 'resend') =>
  configure(storeId, `disconnect_${provider}`)

/** With `unsaved`, the e-mail goes out through those details instead of the stored sender. */
export async function sendTestMessage(
  storeId: string,
  { channel, to, unsaved }: { channel: Channel; to: string; unsaved?: ResendDetails },
) {
  const [action, fallback] =
    channel === 'sms'
      ? ['test_sms', 'Could not send the test message.']
      : ['send_test_email', 'Could not send the test email.']
  // Without `unsaved` the spread adds nothing and only `to` has a value. A null `reply_to` becomes
  // undefined here.
  const fields = { ...unsaved, reply_to: unsaved?.reply_to ?? undefined, to }
  if (!(await configure<{ ok?: boolean }>(storeId, action, fields, { fallback })).ok)
    throw new Error('Send failed.')
}

export const saveTemplate = (
  storeId: string,
  template: TemplateKey & { subject: string | null; tpl_body: string; enabled: boolean },
) => configure(storeId, 'save_template', template)

export const resetTemplate = (storeId: string, key: TemplateKey) => configure(storeId, 'reset_template', key)

/**
 * Has no store id. `templatesQuery` puts that in front, giving `[storeId, 'message-templates']`.
 */
export const TEMPLATES_KEY = ['message-templates']

/**
 * Exported apart from the query, so that a save can read the stored templates without going
 * through the cache.
 */
export const getTemplates = async (storeId: string) =>
  (await configure<{ templates: MessageTemplate[] }>(storeId, 'get_templates', {}, { skipLog: true }))
    .templates

export const templatesQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, ...TEMPLATES_KEY], queryFn: () => getTemplates(storeId) })

/**
 * With a `staleTime` of 0, cached entries count as stale at once, so by default opening the list
 * again fetches it anew.
 */
export const activityQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'message-activity'],
    queryFn: async () =>
      (
        await configure<{ activity: NotificationActivityEntry[] }>(
          storeId,
          'recent_activity',
          {},
          { skipLog: true },
        )
      ).activity,
    staleTime: 0,
  })
