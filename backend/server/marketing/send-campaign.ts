/*
 * Sends a marketing campaign through the store's selected extension, or through Klaviyo when there
 * is none. `sendCampaign` reads the campaign and first returns a reason for whatever rules out
 * sending. Only then does it go through `sendOnce`, which claims a row in app.campaign_sends, runs
 * the send and stores its answer. The caller's key ties a repeated request to that row, so a retry
 * gets the stored answer instead of a second mailing.
 */
import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { HttpError } from '../edge-function.ts'
import { callExtension, selectedExtension } from '../extensions/providers.ts'
import { readConnectorSettings } from '../integrations/connector-settings.ts'
import { type CampaignOffer, sendKlaviyoCampaign } from '../klaviyo/campaigns.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { UnconfirmedSend } from './unconfirmed-send.ts'

/**
 * Every field is optional because an extension may leave some out. It is also stored as JSON, to
 * be given again for the same key.
 */
interface Delivery {
  dispatched?: boolean
  channels?: string[]
  reason?: string
}

interface Campaign extends CampaignOffer {
  id: string
  is_current: boolean
}

/**
 * These answers are given before `sendOnce` claims anything, so the same key can be used again
 * once the reason is gone.
 */
const notSent = (reason: string): Delivery => ({ dispatched: false, channels: [], reason })

const NO_TEXTS = 'Your subscribers agreed to emails only, so no text messages were sent.'

/**
 * A send without an answer for this long is taken to have been cut off, and another key may
 * replace it.
 */
const INTERRUPTED = `interval '10 minutes'`

/** Sends a campaign unless that key has done so: then the answer is the first one's. One at a time, whatever the key. */
async function sendOnce(
  { database }: Backend,
  campaignId: string,
  key: string,
  send: () => Promise<Delivery>,
): Promise<Delivery> {
  // A campaign has one row, and claiming it is a single statement, so of two requests at once only
  // one gets a row back. If key A began 3 minutes ago and has no answer, key B gets nothing; after
  // 11 minutes it takes the row over. Key A itself never reclaims its own row.
  const [startedCampaign] = await database.query(
    `insert into app.campaign_sends as s (campaign_id, send_key, began_at) values ($1, $2, app.now())
     on conflict (campaign_id) do update set send_key = excluded.send_key, began_at = excluded.began_at, answer = null
       where s.send_key <> excluded.send_key and (s.answer is not null or s.began_at < app.now() - ${INTERRUPTED})
     returning 1`,
    [campaignId, key],
  )
  // Either this key has finished, and its answer is repeated, or a send is still open, under this
  // key or another, and the request is refused.
  if (!startedCampaign) {
    const [earlierDelivery] = await database.query<{ answer: Delivery | null }>(
      'select answer from app.campaign_sends where campaign_id = $1 and send_key = $2',
      [campaignId, key],
    )
    if (earlierDelivery?.answer) return earlierDelivery.answer
    throw new HttpError(
      'being_sent',
      'This campaign is being sent already. Look at your marketing provider before you send it again.',
      409,
    )
  }
  let answer: Delivery | undefined
  try {
    answer = await send()
    return answer
  } finally {
    // A send that threw or wasn't dispatched deletes its row, so that the same key can try again;
    // a dispatched one keeps its answer and dates the campaign. The key in the condition below
    // keeps a send that was overtaken from changing its successor's row.
    const [statement, values] = answer?.dispatched
      ? [
          `with sent as (update campaigns set last_sent_at = app.now() where id = $1)
           update app.campaign_sends set answer = $3::text::jsonb`,
          [JSON.stringify(answer)],
        ]
      : ['delete from app.campaign_sends', []]
    await throughOutage(() =>
      database.query(`${statement} where campaign_id = $1 and send_key = $2`, [campaignId, key, ...values]),
    )
  }
}

/**
 * Hands a campaign to the store's marketing provider, for the customers who agreed to marketing. An extension gets the
 * newsletter's subscribers, who gave an email address and agreed to nothing else.
 */
export async function sendCampaign(
  backend: Backend,
  storeId: string,
  campaignId: string,
  audienceId: string | null,
  key: string,
): Promise<Delivery> {
  const { database } = backend
  // Comparing the id as text makes a malformed one find nothing instead of failing the cast. The
  // discount is included only if it is given in the store and the rest of the budget covers it:
  // with 100 budgeted, 95 spent and a discount of 10, the 5 left are too little, and the campaign
  // goes out without it. Hours read like "09:00 to 17:00 on Mondays, Fridays", or without the days
  // if none are set.
  const [campaign] = await database.query<Campaign>(
    `select id, name, type, target_audience, start_date, end_date, image, coalesce(channels, '{}') as channels,
       case when has_time_restrictions then concat_ws(' on ', to_char(start_time, 'HH24:MI') || ' to ' || to_char(end_time, 'HH24:MI'),
         (select string_agg(initcap(day) || 's', ', ' order by position) from unnest(apply_to_days) with ordinality d (day, position))) end as hours,
       case when is_given then 'in store' end as place, case when is_given then discount_type end as discount_type,
       case when is_given then discount_value::float8 end as discount_value,
       status in ('active', 'scheduled') and end_date >= app.store_day(store_id) as is_current
     from campaigns, lateral (select applies_to is distinct from 'online' and budget > coalesce(budget_spent, 0)
       -- As the till offers it.
       and budget - coalesce(budget_spent, 0) >= coalesce(campaigns.discount_value, 0) as is_given) discount
     where id::text = $1 and store_id = $2 and environment = 'production' and deleted_at is null`,
    [campaignId, storeId],
  )
  if (!campaign) throw new HttpError('not_found', 'This campaign was not found.', 404)
  if (!campaign.is_current)
    return notSent('Only a campaign that is active or scheduled, and has not ended, can be sent.')
  if (!campaign.channels.length) return notSent('This campaign has no channel to be sent by.')
  // A selected extension takes precedence: Klaviyo's settings are read only without one.
  const extension = await selectedExtension(backend, storeId, 'MarketingProvider')
  if (!extension) {
    const settings = await readConnectorSettings(database, storeId)
    if (!settings?.klaviyo_enabled)
      return notSent(
        'No marketing provider is connected. An owner or administrator can connect one under Integrations.',
      )
    const listId = settings.klaviyo_default_list_id
    if (!listId)
      return notSent(
        'Klaviyo has no marketing list yet. An owner or administrator can choose it on the Klaviyo card under Integrations.',
      )
    if (audienceId) return notSent('Klaviyo sends to the whole marketing list, not to an audience.')
    return sendOnce(backend, campaign.id, key, () => sendKlaviyoCampaign(backend, storeId, listId, campaign))
  }

  // The left join keeps subscribers who aren't customers, with no name. Its limit of one keeps an
  // address that several customers share from being listed twice.
  const recipients = await database.query(
    `select s.email, c.name from newsletter_subscribers s
     left join lateral (select name from customers
       where store_id = s.store_id and lower(email) = lower(s.email) and deleted_at is null limit 1) c on true
     where s.store_id = $1 and s.environment = 'production' and s.status = 'subscribed'`,
    [storeId],
  )
  if (!recipients.length) return notSent('None of your customers has agreed to marketing yet.')
  if (!campaign.channels.includes('email')) return notSent(NO_TEXTS)
  // Whatever else the campaign names, the extension is told to use email only. One for email and
  // text messages is sent by email, with a reason that explains the missing texts.
  const channels = ['email']
  const noTexts = campaign.channels.includes('sms') ? NO_TEXTS : undefined
  // Takes out the flag that served the check above, so that it isn't passed on to the extension.
  const { is_current: _, ...details } = campaign
  return sendOnce(backend, campaign.id, key, async () => {
    const answer = await callExtension<Delivery | null>(backend, extension, {
      // The same when somebody tries again, so that the extension can tell.
      id: key,
      type: 'campaign.send',
      store_id: storeId,
      data: { campaign: { ...details, channels }, audience_id: audienceId, recipients },
    }).catch((error: unknown) => {
      // A failure after which the provider may have acted gets an error type of its own, so that
      // callers can tell it from the others.
      throw error instanceof ProviderError && error.mayHaveActed ? new UnconfirmedSend(error.message) : error
    })
    // Only an explicit false counts as not dispatched: an extension that answers null, or leaves
    // the field out, is taken to have sent the campaign.
    return {
      dispatched: answer?.dispatched !== false,
      channels: answer?.channels ?? channels,
      reason: answer?.reason ?? noTexts,
    }
  })
}
