/*
 * Fills the closing card with two ways on, registering as an owner or going to the contact page. A
 * fixed note on the cost follows them, with a link into the FAQ.
 */
import type { ReactNode } from 'react'
import { ClosingCard } from '../blocks/closing-card'
import { InlineLink } from '../blocks/inline-link'
import { LandingButton } from '../kit/landing-button'

export function StartFreePanel({
  title,
  lead,
  contactLabel = 'Talk to us',
}: {
  /**
   * Held to a width of about 16 characters, so a longer title wraps.
   */
  title: ReactNode
  lead?: string
  /**
   * Changes only the words; the button leads to `/contact` either way.
   */
  contactLabel?: string
}) {
  return (
    <div className="pb-4 md:py-8">
      <ClosingCard
        title={<span className="block max-w-[16ch] text-[clamp(34px,4.6vw,58px)]">{title}</span>}
        lead={lead}
      >
        <LandingButton size="lg" to="/register/owner">
          Start free
        </LandingButton>
        <LandingButton size="lg" variant="on-dark" to="/contact">
          {contactLabel}
        </LandingButton>
        <p className="lp-small w-full text-center">
          Opening a store is free, and needs no card. <InlineLink to="/faq#cost">What it costs</InlineLink>
        </p>
      </ClosingCard>
    </div>
  )
}
