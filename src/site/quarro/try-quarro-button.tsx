import { ArrowUpRight } from 'lucide-react'
import { settings } from '@/foundation/runtime/settings'
import { LandingButton } from '../kit/landing-button'

export function TryQuarroButton() {
  if (!settings.quarroSiteUrl) return null
  return (
    <LandingButton size="lg" href={settings.quarroSiteUrl} target="_blank">
      Try Quarro <ArrowUpRight aria-hidden="true" size={16} />
    </LandingButton>
  )
}
