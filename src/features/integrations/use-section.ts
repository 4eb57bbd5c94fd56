import { useEffect, useEffectEvent, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { isSectionOffered } from '@/services/integrations/offered-sections'
import { useHiddenProviders } from '@/services/integrations/use-hidden-providers'
import { AGENCY_APP_SECTION } from './extensions/agency-apps/agency-app-tab-id'
import { useAgencyAppTabs } from './extensions/agency-apps/use-agency-app-tabs'
import { SECTIONS } from './sections'

/** The tabs and the open one. It follows `?section=`, and stays open when that leaves the URL. */
export function useSection() {
  const { flags } = useDeploymentConfig()
  const [parameters, setParameters] = useSearchParams()
  const apps = useAgencyAppTabs()
  const hidden = useHiddenProviders()
  const tabs = SECTIONS.filter(({ id }) => isSectionOffered(id, flags, hidden)).flatMap((tab) =>
    tab.id === 'extensions' ? [...apps.tabs, tab] : tab,
  )
  const parameter = parameters.get('section')
  const requestedSection = parameter === 'developer' ? 'api-keys' : parameter
  const [selected, setSelected] = useState(requestedSection)
  const [followedSection, setFollowedSection] = useState(requestedSection)
  if (requestedSection !== followedSection) {
    setFollowedSection(requestedSection)
    if (requestedSection !== null) setSelected(requestedSection)
  }
  const isAwaited = apps.isPending && selected?.startsWith(AGENCY_APP_SECTION)
  const open = isAwaited ? undefined : (tabs.find(({ id }) => id === selected) ?? tabs[0])

  function select(id: string) {
    setSelected(id)
    // Not from `parameters`: a provider's return may have been taken out of the URL since this render.
    const next = new URLSearchParams(location.search)
    next.set('section', id)
    setParameters(next, { replace: true })
  }

  const correctUrl = useEffectEvent(() => {
    if (open && selected !== null && selected !== open.id) select(open.id)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a flag that changes adds or removes a tab.
  useEffect(() => correctUrl(), [tabs.length, isAwaited])

  return { tabs, open, select, show: setSelected }
}
