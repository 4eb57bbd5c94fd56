import { keepPreviousData } from '@tanstack/react-query'
import { useState } from 'react'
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
import { type GiftCard, getRedeemableGiftCardByCode } from '@/services/marketing/gift-cards-service'
import { findActivePromotionByName } from '@/services/marketing/promotions-service'
import { useNotify } from '@/ui/use-notify'

/** Defaults until the cashier chooses: all offers, the first card, the first reward. */
interface Choice {
  promotions?: string[]
  campaigns?: string[]
  giftCard?: GiftCard | null
  rule?: GiftCardAutomationRule | null
}

const idsOf = (offers: readonly { id: string }[]) => offers.map(({ id }) => id)

/** Finds the offers that the cart and the customer qualify for, and holds what the cashier chooses of them. */
export function useOffers(
  storeId: string | null,
  checkoutKey: string,
  cart: CartItem[],
  selectedCustomer: string,
) {
  const { notifyError, notifyWarning } = useNotify()
  const [choice, setChoice] = useState<Choice>({})
  const [giftCode, setGiftCode] = useState('')
  const [promotionCode, setPromotionCode] = useState('')
  const [campaignCode, setCampaignCode] = useState('')
  const [showManualEntry, setShowManualEntry] = useState(false)
  const choose = (change: Choice) => setChoice((before) => ({ ...before, ...change }))

  // The cart doesn't change while it is at the checkout, so it detects once each time a customer is selected.
  const found = useStoreQuery(
    ['checkout', 'offers', checkoutKey, selectedCustomer],
    (store) =>
      detectEligibleOffers(store, cart, selectedCustomer).catch((error: unknown) => {
        console.error('Error detecting eligible offers:', error)
        throw error
      }),
    { placeholderData: keepPreviousData, gcTime: 0 },
  )
  const [last, setLast] = useState({ checkoutKey, offers: EMPTY_ELIGIBLE_OFFERS })
  if (found.data && found.data !== last.offers) setLast({ checkoutKey, offers: found.data })
  // A failed detection keeps the earlier offers, except the gift cards: those were another customer's.
  const eligibleOffers =
    found.data ??
    (last.checkoutKey === checkoutKey ? { ...last.offers, giftCards: [] } : EMPTY_ELIGIBLE_OFFERS)
  const selectedPromotions = choice.promotions ?? idsOf(eligibleOffers.promotions)
  const selectedCampaigns = choice.campaigns ?? idsOf(eligibleOffers.campaigns)
  const giftCard = choice.giftCard === undefined ? (eligibleOffers.giftCards[0] ?? null) : choice.giftCard
  const automationRule = choice.rule === undefined ? (eligibleOffers.automationRules[0] ?? null) : choice.rule

  const { freeItems, ...applied } = applySelectedOffers(
    eligibleOffers,
    selectedPromotions,
    selectedCampaigns,
    cart,
  )
  const chosen: ChosenOffers = { ...applied, automationRule, giftCard }

  /** Looks up a typed code; the warning is for an unknown one. */
  async function lookUp<Found>(
    code: string,
    read: (code: string, storeId: string) => Promise<Found | null>,
    warning: string,
    failure: string,
  ): Promise<Found | null> {
    if (!code.trim() || !storeId) return null
    try {
      const named = await read(code.trim(), storeId)
      if (!named) notifyWarning(warning)
      return named
    } catch {
      notifyError(failure)
      return null
    }
  }

  async function applyGiftCard() {
    if (!giftCode.trim()) return
    const card = await lookUp(
      giftCode,
      getRedeemableGiftCardByCode,
      'Gift card not found or not usable (may be expired, inactive, or have zero balance)',
      'Error checking gift card availability',
    )
    choose({ giftCard: card })
  }

  async function applyPromotion() {
    const promotion = await lookUp(
      promotionCode,
      findActivePromotionByName,
      'Promotion not found or not currently available (may be expired or inactive)',
      'Error checking promotion availability',
    )
    if (!promotion) return
    if (!eligibleOffers.promotions.some(({ id }) => id === promotion.id)) {
      notifyWarning(`${promotion.name} does not apply to this cart`)
    }
    choose({ promotions: [...new Set([...selectedPromotions, promotion.id])] })
  }

  async function applyCampaign() {
    const campaign = await lookUp(
      campaignCode,
      (code, store) => findActiveCampaignByName(code, store, 'pos'),
      'Campaign not found or not currently available (may be expired, inactive, or budget exhausted)',
      'Error checking campaign availability',
    )
    if (!campaign) return
    if (!eligibleOffers.campaigns.some(({ id }) => id === campaign.id)) {
      notifyWarning(`${campaign.name} does not apply to this cart`)
    }
    choose({ campaigns: [...new Set([...selectedCampaigns, campaign.id])] })
  }

  return {
    eligibleOffers,
    chosen,
    freeItems,
    /** The current customer's offers have loaded, or failed to. */
    isSettled: !found.isPlaceholderData && !found.isPending,
    offersFailed: found.isLoadingError,
    retryOffers: () => void found.refetch(),
    /** Another customer has other cards; a selection that was emptied starts over. */
    forgetCustomer() {
      setGiftCode('')
      setChoice(({ promotions, campaigns, rule }) => ({
        promotions: promotions?.length ? promotions : undefined,
        campaigns: campaigns?.length ? campaigns : undefined,
        rule,
      }))
    },
    selectedPromotions,
    setSelectedPromotions: (promotions: string[]) => choose({ promotions }),
    selectedCampaigns,
    setSelectedCampaigns: (campaigns: string[]) => choose({ campaigns }),
    setGiftCard: (card: GiftCard | null) => choose({ giftCard: card }),
    setAutomationRule: (rule: GiftCardAutomationRule | null) => choose({ rule }),
    giftCode,
    setGiftCode,
    promotionCode,
    setPromotionCode,
    campaignCode,
    setCampaignCode,
    showManualEntry,
    setShowManualEntry,
    applyGiftCard,
    applyPromotion,
    applyCampaign,
  }
}

export type Offers = ReturnType<typeof useOffers>
