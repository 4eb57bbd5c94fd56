import { useLocation } from 'react-router'
import { readSettingsPath } from '../settings-tabs'
import { GeneralSettings } from './general-settings'
import { WholesaleAccessRequestCard } from './wholesale-access-request-card'

/** Also stands in for the marketplace's sections where there is no marketplace, then without the wholesale card. */
export function GeneralSection() {
  const { section } = readSettingsPath(useLocation().pathname)
  return <GeneralSettings>{section === 'general' && <WholesaleAccessRequestCard />}</GeneralSettings>
}
