/*
 * Draws the gift card itself, both for viewing in the print dialog and as the source of the
 * captured picture. Its layout does not adapt to the screen, so a capture looks the same on a
 * phone as on a desktop. Long content is truncated, wrapped or set smaller to stay within the
 * fixed frame. The outer element exists for the caller's ref, and the visible card is its first
 * child.
 */
import { ShoppingCart } from 'lucide-react'
import type { Ref } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { expiryText, type MailedCard } from '@/services/marketing/gift-card-message'

interface GiftCardFaceProps {
  card: MailedCard
  /**
   * When missing, the heading is left out and the bottom line says "our store".
   */
  storeName?: string
  recipientName: string
  /**
   * Printed as given, in brackets, so the caller must do the masking. An empty value leaves the
   * line out.
   */
  maskedEmail?: string | null
  /**
   * Handed to `expiryText` for the expiry line; it has no effect on a card without a date.
   */
  month: 'short' | 'long'
  /** The wrapper, for `captureCard`. */
  ref: Ref<HTMLDivElement>
}

const LABEL = 'text-[11px] text-white/75 leading-4 tracking-[0.25em]'
/**
 * Placed absolutely, so it needs a positioned parent and a `top` or `bottom` class from the place
 * that uses it.
 */
const LIGHT_LINE = 'absolute inset-x-0 h-px bg-linear-to-r from-transparent via-white/40 to-transparent'

/** A fixed size, and system fonts: the capture embeds none. */
export function GiftCardFace({ card, storeName, recipientName, maskedEmail, month, ref }: GiftCardFaceProps) {
  const { formatPrice } = useCurrency()
  // `captureCard` measures the wrapper's first child, so nothing may be put before the card. Its
  // 460 px and the capture margin of 40 give a height of 500, which at a scale of 3 makes a
  // picture of 2100 by 1500 pixels. A code of up to 24 characters keeps the large type; from 25 on
  // it shrinks, and it may break anywhere because the frame clips whatever runs over. The print
  // colour setting asks browsers to keep the dark background on paper.
  return (
    <div ref={ref} className="w-[700px] [print-color-adjust:exact]">
      <div className="relative flex h-[460px] flex-col justify-between overflow-hidden whitespace-nowrap rounded-[24px] bg-linear-to-br from-slate-900 via-brand-700 to-slate-900 px-11 pt-10 pb-7 font-[system-ui,sans-serif] text-white">
        <span className="absolute top-0 right-0 size-56 rounded-bl-full bg-white/5" />
        <span className="absolute bottom-0 left-0 size-40 rounded-tr-full bg-white/5" />
        <span className={`${LIGHT_LINE} top-3`} />
        <span className={`${LIGHT_LINE} bottom-3`} />
        <span className="absolute top-5 left-5 size-8 rounded-tl-lg border-white/40 border-t-2 border-l-2" />
        <span className="absolute right-5 bottom-5 size-8 rounded-br-lg border-white/40 border-r-2 border-b-2" />
        <div className="flex justify-between gap-6">
          <div className="min-w-0 flex-1">
            <p className={LABEL}>GIFT CARD</p>
            {storeName && (
              <p className="line-clamp-2 whitespace-normal font-bold text-3xl leading-9">{storeName}</p>
            )}
          </div>
          <div className="text-right">
            <p className={LABEL}>VALUE</p>
            <p className="font-bold text-3xl leading-10">{formatPrice(card.value)}</p>
          </div>
        </div>
        <span className="mx-auto grid size-16 place-items-center rounded-full border border-white/30 bg-white/10">
          <ShoppingCart aria-hidden="true" className="size-7" />
        </span>
        <div className="rounded-xl border border-white/20 bg-white/10 px-4 py-3 text-center">
          <p className={LABEL}>GIFT CODE</p>
          <p
            className={`whitespace-normal break-all font-bold font-mono tracking-[0.15em] ${card.code.length > 24 ? 'text-lg' : 'text-3xl'}`}
          >
            {card.code}
          </p>
        </div>
        <div className="flex justify-between gap-6">
          <div className="min-w-0 flex-1">
            <p className={LABEL}>ISSUED TO</p>
            <p className="truncate font-semibold text-lg">{recipientName}</p>
            {maskedEmail && <p className="truncate text-sm text-white/75">({maskedEmail})</p>}
          </div>
          <div className="text-right">
            <p className={LABEL}>BALANCE</p>
            <p className="font-semibold text-lg">{formatPrice(card.balance)}</p>
            {card.expiry_date && (
              <>
                <p className={LABEL}>EXPIRES</p>
                <p className="text-sm">{expiryText(card.expiry_date, month)}</p>
              </>
            )}
          </div>
        </div>
        <p className="truncate border-white/20 border-t pt-2 text-center text-sm text-white/75">
          Redeemable at {storeName || 'our store'}
        </p>
      </div>
    </div>
  )
}
