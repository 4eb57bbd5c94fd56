import { offerDay } from '@/services/marketing/offer-day'

interface Offer {
  name: string
  type: string | null
  status: string | null
  end_date: string | null
}

/** No job changes a status by date, so an offer past its end still says "active". */
export const shownStatus = ({ status, end_date }: Pick<Offer, 'status' | 'end_date'>) =>
  end_date && end_date < offerDay() ? 'expired' : status

export function filterOffers<Row extends Offer>(offers: Row[], search: string, type: string): Row[] {
  const term = search.trim().toLowerCase()
  // "percentage" is another name for a promotion of the type "discount".
  const typeOf = (offer: Row) => (offer.type === 'percentage' ? 'discount' : offer.type)
  return offers.filter(
    (offer) =>
      (type === 'all' || typeOf(offer) === type) &&
      [offer.name, offer.type, offer.status].some((text) => text?.toLowerCase().includes(term)),
  )
}

/** Whether a campaign can be sent, and the tooltip of its send button. */
export function sendState(campaign: Pick<Offer, 'status' | 'end_date'> & { channels: string[] | null }) {
  const blocked = (hint: string) => ({ isSendable: false, hint })
  if (campaign.status === 'draft') return blocked('Activate this campaign before sending it')
  if (shownStatus(campaign) === 'expired') return blocked('This campaign has ended')
  if (!campaign.channels?.length) return blocked('Add an email or SMS channel to send this campaign')
  return { isSendable: true, hint: `Send to your ${campaign.channels.join(' and ')} audience` }
}
