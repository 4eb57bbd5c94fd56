import type { ReactNode } from 'react'
import type { SettingsContext } from '@/shared/navigation/settings-sections'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { SECTION_BODIES } from './section-bodies'
import { SETTINGS_TABS } from './settings-tabs'

const OF_THE_MARKETPLACE = ['earnings', 'onboarding']
const OWNERS_ONLY = [...OF_THE_MARKETPLACE, 'data-export']

/** The body of one section; nothing for an address that names none. */
export function renderSettingsSection(
  section: string,
  { isOwner, marketplaceEnabled }: SettingsContext,
): ReactNode {
  if (OWNERS_ONLY.includes(section) && !isOwner) {
    return (
      <Notice title="For the store owner">Only the store owner can view and manage these settings.</Notice>
    )
  }
  const shown = OF_THE_MARKETPLACE.includes(section) && !marketplaceEnabled ? 'general' : section
  const tab = SETTINGS_TABS.find(({ id }) => id === shown)
  if (!tab) return null
  const Body = SECTION_BODIES[tab.id]
  if (Body) return <Body />
  return (
    <EmptyState icon={<tab.icon />} title={tab.name} description="These settings aren't available yet." />
  )
}
