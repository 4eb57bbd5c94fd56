/*
 * Lays out the ads section as a tab bar over one visible body, starting on the connection tab. The
 * caller passes in the connection, campaigns and conversions bodies as ready nodes, while the
 * automations, analytics and reference bodies are built here from the platform. The selected id is
 * the only state, and it picks the body to mount.
 */
import { BookOpen, ChartColumn, Link2, Megaphone, Upload, Zap } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Notice } from '@/ui/notice'
import { ReferenceTopics } from '../reference-topics'
import { SubTabBar } from '../sub-tab-bar'
import type { AdPlatform } from './ad-platform'
import { AnalyticsTab } from './analytics-tab'
import { AutomationsTab } from './automations-tab'

const ADS_SECTION_TABS = [
  { id: 'connection', label: 'Connection', icon: Link2 },
  { id: 'campaigns', label: 'Campaigns & Goals', icon: Megaphone },
  { id: 'automations', label: 'Automations & Autonomous', icon: Zap },
  { id: 'analytics', label: 'Analytics', icon: ChartColumn },
  { id: 'conversions', label: 'Conversion Tracking', icon: Upload },
  { id: 'reference', label: 'Reference', icon: BookOpen },
] as const

interface AdsTabsProps extends Record<'connection' | 'campaigns' | 'conversions', ReactNode> {
  platform: AdPlatform
  connected: boolean
}

export function AdsTabs({ platform, connected, ...own }: AdsTabsProps) {
  const name = usePlatformDisplayName()
  const [tab, setTab] = useState<(typeof ADS_SECTION_TABS)[number]['id']>('connection')
  // Elements for all six ids are made on each render, but only the selected one is mounted, so the
  // automations and analytics tabs start their queries when opened. The wrapper is keyed by tab
  // id, so a switch remounts it and drops local state in the body left behind.
  const bodies = {
    ...own,
    automations: <AutomationsTab platform={platform} />,
    analytics: <AnalyticsTab platform={platform} connected={connected} />,
    reference: (
      <>
        <Notice>
          How {platform.title} works in {name} — what each part of this page does, in plain language. Tap a
          topic to expand it.
        </Notice>
        <ReferenceTopics topics={platform.referenceTopics(name)} />
      </>
    ),
  }
  return (
    <>
      <SubTabBar tabs={ADS_SECTION_TABS} value={tab} onChange={setTab} />
      <div key={tab} className="flex max-w-4xl flex-col gap-4">
        {bodies[tab]}
      </div>
    </>
  )
}
