import { formatCount } from '@/foundation/text/plural'

// The wording of a gift card's email, which the preview and the backend share.

export const GIFT_CARD_EMAIL_TYPES = [
  'new_gift_card',
  'reminder',
  'expiring_soon',
  'expired',
  'almost_depleted',
  'partially_used',
] as const

export type GiftCardEmailType = (typeof GIFT_CARD_EMAIL_TYPES)[number]

export interface MailedCard {
  code: string
  value: number
  balance: number
  status: string
  expiry_date: string | null
  issued_date: string | null
  last_used: string | null
  minimum_purchase_amount: number | null
}

interface GiftCardMessage {
  subject: string
  icon: string
  title: string
  /** Text and amounts by turns, starting with text. */
  greeting: string[]
  closing: string
}

const DAY_MS = 86_400_000

const daysBetween = (day: string, later: string) => (Date.parse(later) - Date.parse(day)) / DAY_MS

/** By the store's calendar, as at the till: 0 on the last day, on which the card is still taken. */
const daysToExpiry = ({ expiry_date: expiry }: MailedCard, today: string) =>
  expiry ? daysBetween(today, expiry) : Infinity

export const expiryText = (date: string, month: 'short' | 'long') =>
  new Date(date).toLocaleDateString('en-US', { timeZone: 'UTC', month, day: 'numeric', year: 'numeric' })

/** What the email tells of a card besides its code. */
export const giftCardFacts = (card: MailedCard, formatPrice: (amount: number) => string) => ({
  'Gift Card Value': formatPrice(card.value),
  'Current Balance': formatPrice(card.balance),
  ...(card.minimum_purchase_amount && { 'Minimum Purchase': formatPrice(card.minimum_purchase_amount) }),
  Expires: card.expiry_date ? expiryText(card.expiry_date, 'long') : 'No expiry',
})

export const redemptionSteps = (store: string) => [
  `Visit ${store}`,
  'Pick your items',
  'During checkout, provide your gift card to the cashier',
  'Your balance will be applied',
]

export function giftCardEmailType(card: MailedCard, today: string): GiftCardEmailType {
  const age = card.issued_date ? daysBetween(card.issued_date, today) : 0
  const daysLeft = daysToExpiry(card, today)
  const percentLeft = (card.balance / card.value) * 100
  if (card.status === 'expired' || daysLeft < 0) return 'expired'
  if (daysLeft <= 7 && card.balance > 0) return 'expiring_soon'
  if (percentLeft < 20 && card.balance > 0) return 'almost_depleted'
  if (percentLeft >= 20 && percentLeft < 100 && card.last_used) return 'partially_used'
  return age >= 30 && percentLeft === 100 ? 'reminder' : 'new_gift_card'
}

export function giftCardMessage(
  type: GiftCardEmailType,
  card: MailedCard,
  store: string,
  formatPrice: (amount: number) => string,
  today: string,
): GiftCardMessage {
  const [value, balance] = [formatPrice(card.value), formatPrice(card.balance)]
  const onExpiry = card.expiry_date ? ` on ${expiryText(card.expiry_date, 'long')}` : ''
  const days = daysToExpiry(card, today)
  const closing = 'Ready to redeem your gift card?'
  const messages: Record<GiftCardEmailType, GiftCardMessage> = {
    expired: {
      subject: `Your ${store} Gift Card Has Expired`,
      icon: '⌛',
      title: 'Your Gift Card Has Expired',
      greeting: [
        `Your gift card expired${onExpiry} and can no longer be used. If you have any questions, please get in touch with ${store}.`,
      ],
      closing,
    },
    expiring_soon: {
      subject: `⏰ Reminder: Your ${store} Gift Card Expires ${days === 0 ? 'Today' : `in ${formatCount(days, 'Day')}`}!`,
      icon: '⏰',
      title: 'Your Gift Card is Expiring Soon!',
      greeting: [
        `Don't let it expire! Your gift card expires${onExpiry}. You still have `,
        balance,
        ' available to spend.',
      ],
      closing: 'Visit us before it expires!',
    },
    almost_depleted: {
      subject: `💰 You Have ${balance} Left on Your ${store} Gift Card`,
      icon: '💰',
      title: 'Small Balance Remaining',
      greeting: [
        'You have ',
        balance,
        ' remaining on your gift card. Use it on your next visit - every shilling counts!',
      ],
      closing,
    },
    partially_used: {
      subject: `🛍️ Thanks for Shopping! You Still Have ${balance} Left`,
      icon: '🛍️',
      title: 'Thank You for Using Your Gift Card!',
      greeting: [
        "Thank you for shopping with us! You've used ",
        formatPrice(card.value - card.balance),
        ' and still have ',
        balance,
        ' remaining. Come back and use your remaining balance!',
      ],
      closing,
    },
    reminder: {
      subject: `📬 Don't Forget! You Have a ${value} Gift Card at ${store}`,
      icon: '📬',
      title: 'Your Gift Card is Waiting!',
      greeting: [
        "We noticed you haven't used your gift card yet. Your full balance of ",
        value,
        " is waiting for you. We'd love to see you soon!",
      ],
      closing: 'Come see us today!',
    },
    new_gift_card: {
      subject: `🎁 You've Received a Gift Card from ${store}!`,
      icon: '🎁',
      title: 'Gift Card Received!',
      greeting: [
        `Congratulations! You've received a gift card from ${store}. Use it to shop for your favorite items!`,
      ],
      closing,
    },
  }
  return messages[type]
}
