/*
 * Shows the integrations as tabs and mounts only the open section. The settings hook supplies the
 * store, the section hook supplies the tabs and the open one, and the sign-in return is handed to
 * the section before it is taken. Views chosen inside sections are kept here, above the panels
 * that come and go.
 */
import { Blocks } from 'lucide-react'
import { Suspense, useEffect, useEffectEvent, useState } from 'react'
import { ExtrasFailure } from '@/shared/lists/extras-failure'
import { EmptyState } from '@/ui/empty-state'
import { FormSkeleton } from '@/ui/form-skeleton'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import type { SectionView } from './section-props'
import { useIntegrationSettings } from './use-integration-settings'
import { useOAuthReturn } from './use-oauth-return'
import { useSection } from './use-section'

/** Its effect follows those of the lazy section beside it, which may have a provider's return of its own to read. */
function AfterSection({ run }: { run: () => void }) {
  // Lets the mount-only effect call the latest run without listing it as a dependency, so a new
  // function on a later render does not trigger it again.
  const onMounted = useEffectEvent(run)
  useEffect(() => onMounted(), [])
  return null
}

export default function IntegrationsPage() {
  const { storeId, storeLoading, error, reload } = useIntegrationSettings()
  const { tabs, open, select, show } = useSection()
  const { oauth, takeReturn } = useOAuthReturn(show)
  // Keyed by section id, so a tab reopened after its panel was unmounted returns to its last view;
  // one without an entry starts at 'connection'.
  const [views, setViews] = useState<Record<string, SectionView>>({})

  // Needs both conditions: a reload with a known store keeps the page mounted. The hooks stay
  // above these early returns so that their order is the same on each render.
  if (storeLoading && !storeId) return <PageSkeleton statCards={0} showHeaderAction={false} />
  if (!storeId) {
    return (
      <EmptyState
        icon={<Blocks />}
        title="No Store Selected"
        description="Please select a store to manage integrations."
      />
    )
  }
  // The key on TabPanel gives each section a fresh mount, so AfterSection also runs again whenever
  // another tab opens.
  return (
    <div className="flex flex-col gap-5">
      <PageHeader
        title="Integrations"
        description="Connect the tools your store runs on. Everything is off until you turn it on."
      />
      {open && (
        <Tabs
          label="Integrations"
          items={tabs.map(({ id, name, icon: Icon }) => ({
            value: id,
            label: name,
            icon: <Icon aria-hidden="true" />,
          }))}
          value={open.id}
          onValueChange={select}
        >
          {error && <ExtrasFailure onRetry={reload}>{error}</ExtrasFailure>}
          <TabPanel key={open.id} value={open.id} className="flex flex-col gap-4">
            <Suspense fallback={<FormSkeleton />}>
              <open.Section
                storeId={storeId}
                sectionId={open.id}
                view={views[open.id] ?? 'connection'}
                onViewChange={(view) => setViews({ ...views, [open.id]: view })}
                oauth={oauth}
              />
              <AfterSection run={takeReturn} />
            </Suspense>
          </TabPanel>
        </Tabs>
      )}
    </div>
  )
}
