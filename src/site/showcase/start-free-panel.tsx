import type { ReactNode } from 'react'
import { LandingButton } from '../kit/landing-button'

export function StartFreePanel({
  title,
  lead,
  contactLabel,
}: {
  title: ReactNode
  lead: string
  contactLabel: string
}) {
  return (
    <section className="lp-container pt-16 pb-16 md:pt-28 md:pb-28">
      <div className="lp-dark mv-reveal overflow-hidden rounded-[28px] px-6 py-[clamp(56px,8vw,108px)] text-center">
        <div className="lp-glow lp-glow--top -z-10" />
        <h2 className="lp-h2 mx-auto max-w-[16ch] text-[clamp(34px,4.6vw,58px)]">{title}</h2>
        <p className="lp-lead mt-5">{lead}</p>
        <div className="lp-hero-ctas mt-9 justify-center">
          <LandingButton size="lg" to="/register/owner">
            Start free
          </LandingButton>
          <LandingButton size="lg" variant="on-dark" to="/contact">
            {contactLabel}
          </LandingButton>
        </div>
      </div>
    </section>
  )
}
