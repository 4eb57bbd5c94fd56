/*
 * Settles what status a card shows and which cards a set of filters lets through. The status
 * filter and the display share one derived status, so they cannot disagree about a card that has
 * passed its date.
 */
import type { GiftCard } from '@/services/marketing/gift-cards-service'
import { offerDay } from '@/services/marketing/offer-day'
import { matchesSearch } from '@/ui/matches-search'

/**
 * The expiry day itself still counts as valid: a card expiring today is not expired, one that ran
 * out yesterday is. Without a date, only the stored status can expire it.
 */
export const isExpired = ({ status, expiry_date: expiry }: GiftCard) =>
  status === 'expired' || (expiry !== null && expiry < offerDay())

export const shownStatus = (card: GiftCard) => (isExpired(card) ? 'expired' : card.status)

export const TYPE_LABELS: Record<string, string> = {
  standard: 'Standard',
  loyalty: 'Loyalty',
  promotional: 'Promotional',
}

export const STATUS_OPTIONS = [
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive' },
  { value: 'expired', label: 'Expired' },
]

export interface GiftCardFilters {
  search: string
  view: 'active' | 'deleted'
  type: string
  status: string
}

/** The deleted view is only searched. */
export function filterGiftCards<Card extends GiftCard>(
  cards: readonly Card[],
  { search, view, type, status }: GiftCardFilters,
) {
  const isFound = (card: Card) => matchesSearch([card.code, card.issued_to, card.type], search)
  // Drafts stay out whatever the filters say. A card stored as `active` with a past date is found
  // under `expired`, not under `active`.
  const isChosen = (card: Card) =>
    card.status !== 'draft' &&
    (type === 'all' || card.type === type) &&
    (status === 'all' || shownStatus(card) === status)
  return cards.filter((card) => isFound(card) && (view === 'deleted' || isChosen(card)))
}
