import { ArrowUpRight } from 'lucide-react'
import { settings } from '@/foundation/runtime/settings'
import { LandingButton } from '../kit/landing-button'

/** Leads to Quarro, or to the people who can set it up where this installation has no address for it. */
export function TryQuarroButton() {
  if (!settings.quarroSiteUrl)
    return (
      <LandingButton size="lg" to="/contact">
        Ask for Quarro
      </LandingButton>
    )
  return (
    <LandingButton size="lg" href={settings.quarroSiteUrl} target="_blank">
      Try Quarro <ArrowUpRight aria-hidden="true" size={16} />
    </LandingButton>
  )
}
