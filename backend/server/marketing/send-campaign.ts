import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { callExtension, selectedExtension } from '../extensions/providers.ts'
import { readConnectorSettings } from '../integrations/connector-settings.ts'
import { type CampaignOffer, sendKlaviyoCampaign } from '../klaviyo/campaigns.ts'

interface Delivery {
  dispatched?: boolean
  channels?: string[]
  reason?: string
}

interface Campaign extends CampaignOffer {
  id: string
  is_current: boolean
}

const notSent = (reason: string): Delivery => ({ dispatched: false, channels: [], reason })

/** Hands a campaign to the store's marketing provider, for the customers who agreed to marketing. */
export async function sendCampaign(
  backend: Backend,
  storeId: string,
  campaignId: string,
  audienceId: string | null,
): Promise<Delivery> {
  const { database } = backend
  const [campaign] = await database.query<Campaign>(
    `select id, name, type, target_audience, discount_type, discount_value::float8, start_date, end_date, image, coalesce(channels, '{}') as channels,
       status in ('active', 'scheduled') and end_date >= (now() at time zone 'UTC')::date as is_current
     from campaigns
     where id::text = $1 and store_id = $2 and environment = 'production' and deleted_at is null`,
    [campaignId, storeId],
  )
  if (!campaign) throw new HttpError('not_found', 'This campaign was not found.', 404)
  if (!campaign.is_current)
    return notSent('Only a campaign that is active or scheduled, and has not ended, can be sent.')
  if (!campaign.channels.length) return notSent('This campaign has no channel to be sent by.')
  const extension = await selectedExtension(backend, storeId, 'MarketingProvider')
  if (!extension) {
    const settings = await readConnectorSettings(database, storeId)
    if (!settings?.klaviyo_enabled)
      return notSent('No marketing provider is connected. Connect one under Integrations.')
    const listId = settings.klaviyo_default_list_id
    if (!listId) return notSent('Choose the marketing list on the Klaviyo card under Integrations first.')
    if (audienceId) return notSent('Klaviyo sends to the whole marketing list, not to an audience.')
    return sendKlaviyoCampaign(backend, storeId, listId, campaign)
  }

  const recipients = await database.query(
    `select s.email, c.name, c.phone from newsletter_subscribers s
     left join lateral (select name, phone from customers
       where store_id = s.store_id and lower(email) = lower(s.email) and deleted_at is null limit 1) c on true
     where s.store_id = $1 and s.environment = 'production' and s.status = 'subscribed'`,
    [storeId],
  )
  if (!recipients.length) return notSent('None of your customers has agreed to marketing yet.')
  const { is_current: _, ...details } = campaign
  const answer = await callExtension<Delivery | null>(backend, extension, {
    type: 'campaign.send',
    store_id: storeId,
    data: { campaign: details, audience_id: audienceId, recipients },
  })
  return {
    dispatched: answer?.dispatched !== false,
    channels: answer?.channels ?? campaign.channels,
    reason: answer?.reason,
  }
}
