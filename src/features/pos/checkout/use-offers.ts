import { keepPreviousData } from '@tanstack/react-query'
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { CartItem } from '@/services/checkout/cart'
import {
  applySelectedOffers,
  EMPTY_ELIGIBLE_OFFERS,
  type GiftCardAutomationRule,
} from '@/services/checkout/offers'
import { detectEligibleOffers } from '@/services/checkout/offers-service'
import type { ChosenOffers } from '@/services/checkout/totals'
import { findActiveCampaignByName } from '@/services/marketing/campaigns-service'
import { getRedeemableGiftCardByCode } from '@/services/marketing/gift-cards-service'
import { findActivePromotionByName } from '@/services/marketing/promotions-service'
import { useNotify, usePassingNotices } from '@/ui/use-notify'
import { type ChosenCard, useSaleMemory } from '../cart-memory'

/** Defaults until the cashier chooses: all offers, the first card, the first reward. */
interface Choice {
  promotions?: string[]
  campaigns?: string[]
  giftCard?: ChosenCard | null
  rule?: GiftCardAutomationRule | null
}

export const tooLittleBudget = (name: string) => `${name}: too little of its budget is left for this cart`

export const cardUsesLeft = ({ max_redemptions: most, redemption_count: uses }: ChosenCard) =>
  (most ?? Infinity) - (uses ?? 0)

const idsOf = (offers: readonly { id: string }[]) => offers.map(({ id }) => id)

interface CodeLookup<Found> {
  find: (code: string, storeId: string) => Promise<Found | null>
  onFound: (found: Found) => void
  onMissing?: () => void
  notFound: string
  failure: string
  /** What else the cashier has to know if it can't be used. */
  consequence?: string
}

/** The state of a field for an offer's code: applying it looks it up, and says so if there is none. */
function useCodeLookup<Found>({
  find,
  onFound,
  onMissing,
  notFound,
  failure,
  consequence,
}: CodeLookup<Found>) {
  const [code, setCode] = useState('')
  const { notifyWarning } = usePassingNotices()
  const lookup = useStoreMutation({
    mutationFn: (storeId) => find(code.trim(), storeId),
    onSuccess(found) {
      if (found) return onFound(found)
      notifyWarning(notFound, consequence)
      onMissing?.()
    },
    errorToast: { title: failure, description: consequence },
    onError: onMissing,
  })
  return { code, isFound: !!lookup.data, onChange: setCode, onApply: () => code.trim() && lookup.mutate() }
}

/** Finds the offers that the cart and the customer qualify for, and holds what the cashier chooses of them. */
export function useOffers(checkoutKey: string, cart: CartItem[], selectedCustomer: string) {
  const { notifyWarning } = usePassingNotices()
  const notify = useNotify()
  const memory = useSaleMemory()
  const [choice, setChoice] = useState<Choice>(() => ({ giftCard: memory.recall().giftCard }))
  const [withheld, setWithheld] = useState(() => memory.recall().withheld ?? [])
  const [showManualEntry, setShowManualEntry] = useState(false)
  const choose = (change: Choice) => setChoice((before) => ({ ...before, ...change }))
  function chooseGiftCard(card: ChosenCard | null) {
    choose({ giftCard: card })
    // A code that is looked up slowly may be found when the next customer is being served.
    const isOpen = memory.recall().checkoutKey === checkoutKey
    if (isOpen) memory.keep({ giftCard: card })
    return isOpen
  }

  // The cart doesn't change while it is at the checkout, so it detects once each time a customer is selected.
  const offerQuery = useStoreQuery(
    ['checkout', 'offers', checkoutKey, selectedCustomer],
    (store) =>
      detectEligibleOffers(store, cart, selectedCustomer).catch((error: unknown) => {
        console.error('Error detecting eligible offers:', error)
        throw error
      }),
    {
      placeholderData: keepPreviousData,
      gcTime: 0,
      // As with the totals: other offers would change a sale that is resent after its answer got lost.
      refetchOnReconnect: ({ state }) => state.status === 'error',
    },
  )
  const [last, setLast] = useState({ checkoutKey, offers: EMPTY_ELIGIBLE_OFFERS })
  if (offerQuery.data && offerQuery.data !== last.offers) setLast({ checkoutKey, offers: offerQuery.data })
  // A failed detection keeps the earlier offers, except the gift cards: those were another customer's.
  const eligibleOffers =
    offerQuery.data ??
    (last.checkoutKey === checkoutKey ? { ...last.offers, giftCards: [] } : EMPTY_ELIGIBLE_OFFERS)
  const notWithheld = (offers: readonly { id: string }[]) =>
    idsOf(offers).filter((id) => !withheld.includes(id))
  const selectedPromotions = choice.promotions ?? notWithheld(eligibleOffers.promotions)
  const selectedCampaigns = choice.campaigns ?? notWithheld(eligibleOffers.campaigns)
  /** The cashier may go back to the cart before paying. */
  function keepWithheld(offers: readonly { id: string }[], selected: readonly string[]) {
    const ids = idsOf(offers)
    const next = [
      ...withheld.filter((id) => !ids.includes(id)),
      ...ids.filter((id) => !selected.includes(id)),
    ]
    setWithheld(next)
    memory.keep({ withheld: next })
  }
  function choosePromotions(promotions: string[]) {
    keepWithheld(eligibleOffers.promotions, promotions)
    choose({ promotions })
  }
  function chooseCampaigns(campaigns: string[]) {
    keepWithheld(eligibleOffers.campaigns, campaigns)
    choose({ campaigns })
  }
  // What a card's last use leaves is lost, so that is for the cashier to choose.
  const fittingCard = eligibleOffers.giftCards.find((card) => cardUsesLeft(card) > 1)
  const giftCard = choice.giftCard === undefined ? (fittingCard ?? null) : choice.giftCard
  const firstRule = eligibleOffers.automationRules.find(({ id }) => !withheld.includes(id)) ?? null
  const automationRule = choice.rule === undefined ? firstRule : choice.rule

  const chosenOffers: ChosenOffers = {
    ...applySelectedOffers(eligibleOffers, selectedPromotions, selectedCampaigns),
    automationRule,
    giftCard,
  }

  const cardLeftOut = giftCard ? `Gift card ${giftCard.code} no longer pays for this sale` : ''
  const giftCardLookup = useCodeLookup({
    find: getRedeemableGiftCardByCode,
    onFound(card) {
      const isOpen = chooseGiftCard({ ...card, isShown: true })
      // Not in passing: it must outlast a quick payment, or the customer throws that card away.
      if (isOpen && giftCard && giftCard.id !== card.id)
        notify.notifyWarning(
          cardLeftOut,
          'Only one card pays a sale. A manager can put both balances on one card under Gift Cards.',
        )
    },
    onMissing: () => chooseGiftCard(null),
    notFound: 'Gift card not found or not usable (may be expired, inactive, or have zero balance)',
    failure: 'Error checking gift card availability',
    consequence: cardLeftOut,
  })
  const promotionLookup = useCodeLookup({
    find: findActivePromotionByName,
    onFound(promotion) {
      warnUnlessEligible(promotion, eligibleOffers.promotions)
      choosePromotions([...new Set([...selectedPromotions, promotion.id])])
    },
    notFound: 'Promotion not found or not currently available (may be expired or inactive)',
    failure: 'Error checking promotion availability',
  })
  const campaignLookup = useCodeLookup({
    find: (code, store) => findActiveCampaignByName(code, store, 'pos'),
    onFound(campaign) {
      warnUnlessEligible(campaign, eligibleOffers.campaigns)
      chooseCampaigns([...new Set([...selectedCampaigns, campaign.id])])
    },
    notFound: 'Campaign not found or not currently available (may be expired, inactive, or budget exhausted)',
    failure: 'Error checking campaign availability',
  })
  function warnUnlessEligible(offer: { id: string; name: string }, eligible: readonly { id: string }[]) {
    if (eligible.some(({ id }) => id === offer.id)) return
    const isShort = eligibleOffers.shortCampaigns.some(({ id }) => id === offer.id)
    notifyWarning(isShort ? tooLittleBudget(offer.name) : `${offer.name} does not apply to this cart`)
  }

  return {
    eligibleOffers,
    chosen: chosenOffers,
    /** The current customer's offers have loaded, or failed to. */
    isSettled: !offerQuery.isPlaceholderData && !offerQuery.isPending,
    offersFailed: offerQuery.isLoadingError,
    retryOffers: () => void offerQuery.refetch(),
    /**
     * Another customer has other cards, but one that was shown at the till pays whatever name is chosen. A selection that was
     * emptied starts over, unless it was emptied for the same customer, whose name is chosen now.
     */
    forgetCustomer(wasNamed: boolean) {
      const giftCard = choice.giftCard?.isShown ? choice.giftCard : undefined
      // A reward goes with the name that it is given to.
      const rewards = idsOf(eligibleOffers.automationRules)
      const stillWithheld = wasNamed ? [] : withheld.filter((id) => !rewards.includes(id))
      setWithheld(stillWithheld)
      memory.keep({ giftCard, withheld: stillWithheld })
      giftCardLookup.onChange('')
      setChoice(({ promotions, campaigns, rule }) => ({
        promotions: promotions?.length && !wasNamed ? promotions : undefined,
        campaigns: campaigns?.length && !wasNamed ? campaigns : undefined,
        giftCard,
        rule: rule ?? undefined,
      }))
    },
    selectedPromotions,
    setSelectedPromotions: choosePromotions,
    selectedCampaigns,
    setSelectedCampaigns: chooseCampaigns,
    setGiftCard: chooseGiftCard,
    setAutomationRule(rule: GiftCardAutomationRule | null) {
      keepWithheld(eligibleOffers.automationRules, rule ? [rule.id] : [])
      choose({ rule })
    },
    giftCardLookup,
    promotionLookup,
    campaignLookup,
    showManualEntry,
    setShowManualEntry,
  }
}

export type Offers = ReturnType<typeof useOffers>
