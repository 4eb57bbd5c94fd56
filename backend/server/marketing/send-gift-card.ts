/*
 * Mails a gift card to the person it was issued to, working from the stored card and not from
 * figures in the request. The request names the card and brings the recipient, the previewed type
 * of mail and the two images. The stored row has to agree with that address and type before
 * anything goes out. Its figures then fill the template's variables and the appendix, the mail is
 * sent at once without a job, and only after that is a text queued with the same variables.
 */
import { getCurrencySymbol } from '../../../src/foundation/money/currencies.ts'
import { formatMoney } from '../../../src/foundation/money/money.ts'
import {
  type GiftCardEmailType,
  giftCardEmailType,
  giftCardFacts,
  giftCardMessage,
  type MailedCard,
  redemptionSteps,
  usesLeft,
} from '../../../src/services/marketing/gift-card-message.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { sendTemplate } from '../messages/send-template.ts'

interface GiftCardEmail {
  giftCardId: string
  recipientEmail: string
  recipientName: string
  emailType: GiftCardEmailType
  /** Both in base64. */
  giftCardImagePNG: string
  giftCardImagePDF: string
}

type StoredCard = MailedCard & {
  /**
   * The customer's own address, else the one the card was issued to. Null matches no requested
   * address, so such a card can't be mailed.
   */
  recipient: string | null
  phone: string | null
  store_name: string
  store_email: string | null
  currency: string
  symbol: string | null
  /**
   * The store's current day, on which the type of mail depends.
   */
  today: string
  /**
   * Names for the excluded ids: categories first, then products.
   */
  excluded: string[]
}

/**
 * Drafts, deleted cards and those of another store or environment give no row, hence the 404. The
 * left joins keep a card that has no customer or whose store has no default currency.
 */
const CARD = `
select g.code, g.value, g.balance, g.status, g.expiry_date::text, g.issued_date::text, g.last_used::text, g.minimum_purchase_amount,
  g.maximum_usage_percentage, g.max_redemptions, g.redemption_count, g.usage_restrictions,
  array(select name from categories where store_id = s.id and g.usage_restrictions -> 'excluded_categories' ? id::text order by name)
    || array(select distinct name from inventory_view where store_id = s.id
      and g.usage_restrictions -> 'excluded_products' ?| array[product_id::text, variant_id::text, sku] order by name) as excluded,
  coalesce(nullif(c.email, ''), g.issued_to) as recipient, c.phone, s.store_name, s.email as store_email,
  coalesce(m.currency_code, s.currency, 'USD') as currency, m.currency_symbol as symbol,
  app.store_day(s.id)::text as today
from gift_cards g join stores s on s.id = g.store_id
left join customers c on c.id = g.customer_id
left join store_currencies m on m.store_id = s.id and m.is_default
where g.id = $1 and g.store_id = $2 and g.environment = 'production' and g.deleted_at is null and g.status <> 'draft'`

/** Mails a card of the store to its recipient, with the stored figures. */
export async function sendGiftCard(backend: Backend, storeId: string, email: GiftCardEmail): Promise<void> {
  const [card] = await backend.database.query<StoredCard>(CARD, [email.giftCardId, storeId])
  if (!card) throw new HttpError('not_found', 'Gift card not found', 404)
  // Otherwise this would send any attachment to any address.
  if (card.recipient?.trim().toLowerCase() !== email.recipientEmail.toLowerCase()) {
    throw new HttpError('wrong_recipient', 'A gift card can only be emailed to its own recipient.', 403)
  }
  // The type is worked out again from today's figures, so a card that was used up or changed its
  // state since the preview isn't mailed with an old message.
  if (usesLeft(card) === 0 || giftCardEmailType(card, card.today) !== email.emailType) {
    throw new HttpError(
      'outdated',
      'This gift card has changed since the preview. Reload the page and try again.',
      409,
    )
  }

  const store = card.store_name
  const currency = { code: card.currency, symbol: card.symbol || getCurrencySymbol(card.currency) }
  const formatPrice = (amount: number) => formatMoney(amount, currency)
  const { subject, greeting, closing } = giftCardMessage(
    email.emailType,
    card,
    store,
    formatPrice,
    card.today,
  )
  // Letters and digits of any script stay: "AB 12/3" gives "gift-card-AB_12_3".
  const fileName = `gift-card-${card.code.replace(/[^\p{L}\p{N}_-]/gu, '_')}`
  const variables = {
    customer_name: email.recipientName || 'Valued Customer',
    gift_card_value: formatPrice(card.value),
    gift_card_balance: formatPrice(card.balance),
    headline: subject,
    greeting: greeting.join(''),
  }
  const appendix = {
    text: [
      Object.entries(giftCardFacts(card, card.excluded, formatPrice))
        .map(([label, value]) => `${label}: ${value}`)
        .join('\n'),
      ['How to Use Your Gift Card', ...redemptionSteps(store).map((step, n) => `${n + 1}. ${step}`)].join(
        '\n',
      ),
      closing,
      'Gift Card Code',
    ],
    code: card.code,
    note: `Questions? Contact ${store}${card.store_email ? ` at ${card.store_email}` : ''}\nThis gift card was sent by ${store}`,
    attachments: [
      { filename: `${fileName}.png`, contentType: 'image/png', base64: email.giftCardImagePNG },
      { filename: `${fileName}.pdf`, contentType: 'application/pdf', base64: email.giftCardImagePDF },
    ],
  }
  // No `isOutdated` is passed, so false can only mean that the template is turned off. Other
  // failures are thrown to the caller.
  const to = email.recipientEmail
  if (
    !(await sendTemplate(backend, storeId, {
      trigger: 'gift_card',
      channel: 'email',
      to,
      variables,
      appendix,
    }))
  ) {
    throw new HttpError(
      'turned_off',
      'Gift card emails are turned off under Integrations → Email & SMS. An owner or administrator can turn them on.',
      409,
    )
  }
  // The null is in the place of the e-mail address, as that mail is already out.
  await backend.database.query(`select app.queue_template($1, 'gift_card', null, $2, $3::text::jsonb)`, [
    storeId,
    card.phone,
    JSON.stringify(variables),
  ])
}
