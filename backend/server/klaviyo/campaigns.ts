/*
 * Announces a store's campaign through Klaviyo, by email, text message or both. The wording is
 * made once and shared by the channels; each then gets its own Klaviyo campaign, which goes out
 * only when a send job is posted for it. An email also needs a template, tied to the campaign's
 * message before that job. Failures are gathered per channel, so that one channel can fail and the
 * other still go out.
 */
import type {
  CampaignCreateQuery,
  CampaignMessageAssignTemplateQuery,
  CampaignSendJobCreateQuery,
  GetAccountResponseCollection,
  PostCampaignResponse,
  PostTemplateResponse,
  TemplateCreateHtmlOrDndQuery,
} from 'klaviyo-api'
import { escapeHtml } from '../../../src/foundation/text/html.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { UnconfirmedSend } from '../marketing/unconfirmed-send.ts'
import type { Connection } from '../oauth/connection.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { callKlaviyo, connectionOf, postKlaviyo, type Wire } from './client.ts'
import { STORE_CURRENCY } from './records.ts'

export interface CampaignOffer {
  name: string
  channels: string[]
  /** Null, like its value and place, where nobody gets a discount: the online store gives none, nor does a spent budget. */
  discount_type: string | null
  discount_value: number | null
  start_date: string
  end_date: string
  place: string | null
  /** Such as "17:00 to 19:00 on Fridays", when the till gives the discount only then. */
  hours: string | null
}

interface Message {
  listId: string
  subject: string
  text: string
}

type Definition =
  Wire<CampaignCreateQuery>['data']['attributes']['campaign-messages']['data'][number]['attributes']['definition']

/** Klaviyo would read braces as template tags. */
const withoutTags = (text: string) => text.replace(/[{}]/g, '')

/**
 * With a value of 20 that is no fixed amount, the place "Main Street" and no hours, the text reads
 * like "Summer at Shop: 20% off Main Street while the budget lasts, Jun 1, 2025 to Jun 30, 2025."
 */
async function wordingOf({ backend, storeId }: Connection, campaign: CampaignOffer) {
  const [store] = await backend.database.query<{ name: string; currency: string }>(
    `select store_name as name, ${STORE_CURRENCY} as currency from stores where id = $1`,
    [storeId],
  )
  const { name, discount_type, discount_value: value, start_date, end_date, place, hours } = campaign
  const amount = discount_type === 'fixed_amount' ? `${store?.currency} ${value}` : `${value}%`
  // A null value, or 0, leaves the whole discount out of the text, so the place isn't printed
  // either.
  const discount = value && `${amount} off ${place} while the budget lasts`
  // A date without a time is parsed as midnight UTC; formatted in a zone west of that, it would
  // show the day before.
  const days = new Intl.DateTimeFormat('en', { dateStyle: 'medium', timeZone: 'UTC' })
  const period = `${days.format(new Date(start_date))} to ${days.format(new Date(end_date))}`
  const text = `${name} at ${store?.name}: ${discount ? `${discount}, ` : ''}${period}${hours ? `, ${hours}` : ''}.`
  return { subject: withoutTags(name), text: withoutTags(text) }
}

async function createCampaign(connection: Connection, { listId, subject }: Message, definition: Definition) {
  const json: Wire<CampaignCreateQuery> = {
    data: {
      type: 'campaign',
      attributes: {
        name: subject,
        audiences: { included: [listId] },
        send_strategy: { method: 'immediate' },
        'campaign-messages': { data: [{ type: 'campaign-message', attributes: { definition } }] },
      },
    },
  }
  return (await callKlaviyo<PostCampaignResponse>(connection, 'campaigns', { json })).data
}

async function draftEmail(connection: Connection, message: Message) {
  const { subject, text } = message
  const account = await callKlaviyo<GetAccountResponseCollection>(connection, 'accounts')
  const sender = account.data[0]?.attributes.contact_information
  // The braces here are meant for Klaviyo, which fills in the tags. Subject and text have lost
  // theirs in wordingOf, and are escaped because they are plain text.
  const html = `<html><body><h1>${escapeHtml(subject)}</h1><p>${escapeHtml(text)}</p><p>{{ organization.name }}, {{ organization.full_address }}<br>{% unsubscribe %}</p></body></html>`
  const json: Wire<TemplateCreateHtmlOrDndQuery> = {
    data: { type: 'template', attributes: { name: subject, editor_type: 'CODE', html } },
  }
  const template = await callKlaviyo<PostTemplateResponse>(connection, 'templates', { json })
  const campaign = await createCampaign(connection, message, {
    channel: 'email',
    content: { subject, from_email: sender?.default_sender_email, from_label: sender?.default_sender_name },
  })
  // The template is assigned to the message inside the campaign, not to the campaign, so the
  // message's id is needed.
  const id = campaign.relationships?.['campaign-messages']?.data?.[0]?.id
  if (!id) throw new ProviderError('provider_refused', 'Klaviyo made the campaign without a message.')
  await postKlaviyo<CampaignMessageAssignTemplateQuery>(connection, 'campaign-message-assign-template', {
    data: {
      type: 'campaign-message',
      id,
      relationships: { template: { data: { type: 'template', id: template.data.id } } },
    },
  })
  return campaign
}

/** One Klaviyo campaign for each channel, to the store's marketing list. Klaviyo leaves out who has not consented. */
export async function sendKlaviyoCampaign(
  backend: Backend,
  storeId: string,
  listId: string,
  campaign: CampaignOffer,
) {
  const connection = connectionOf(backend, storeId)
  const message = { listId, ...(await wordingOf(connection, campaign)) }
  const channels: string[] = []
  let reason: string | undefined
  let doubt: UnconfirmedSend | undefined
  // Filtering the fixed pair puts email first, tries a channel once even if it is listed twice,
  // and ignores unknown names.
  for (const channel of ['email', 'sms'].filter((one) => campaign.channels.includes(one))) {
    // Tells a failed draft from a failed send: until the campaign exists, nothing can have reached
    // a customer.
    let isReady = false
    try {
      const { id } = await (channel === 'email'
        ? draftEmail(connection, message)
        : createCampaign(connection, message, { channel: 'sms', content: { body: message.text } }))
      isReady = true
      await postKlaviyo<CampaignSendJobCreateQuery>(connection, 'campaign-send-jobs', {
        data: { type: 'campaign-send-job', id },
      })
      channels.push(channel)
    } catch (error) {
      // A channel that has gone out must still be reported, or the merchant would send it again.
      if (!(error instanceof HttpError)) throw error
      // Only a failed send job that may have been carried out leaves a doubt. A failure while
      // drafting is an ordinary reason, even if Klaviyo may have acted on it.
      if (isReady && error instanceof ProviderError && error.mayHaveActed)
        doubt = new UnconfirmedSend(
          `Klaviyo has not confirmed the ${channel === 'email' ? 'emails' : 'texts'}.`,
        )
      // An earlier doubt outranks a later refusal: if the emails are unconfirmed and the texts
      // then fail, the reason still speaks of the emails.
      reason = (doubt ?? error).message
    }
  }
  // Thrown only if no channel is known to have gone out. Otherwise the result names those that
  // have, with the doubt as its reason.
  if (doubt && !channels.length) throw doubt
  return { dispatched: channels.length > 0, channels, reason }
}
