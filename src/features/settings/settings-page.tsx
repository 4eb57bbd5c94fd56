/*
 * Reads the section from the address and draws the selector and the body for it. The address is
 * the only record of the chosen section, so links and the Back button work without further state.
 * Redirects come first, then loading and the missing store, and last the page, whose selector and
 * body share one context.
 */
import { Store, UserRound } from 'lucide-react'
import { Link, Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useCurrentStore } from '@/foundation/store/use-store'
import { buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { renderSettingsSection } from './settings-section'
import { SettingsSelector } from './settings-selector'
import { readSettingsPath, visibleSettingsGroups } from './settings-tabs'

/** Sections that have moved to the integrations page. */
const MOVED = ['catalog-sync', 'sales-channels', 'extensions']

/** The store's settings, section by section. */
export default function SettingsPage() {
  const { pathname, search } = useLocation()
  const { store, hasStore, isLoading } = useCurrentStore()
  const { user } = useAuth()
  const { flags, isLoading: isConfigLoading } = useDeploymentConfig()
  const { prefix, section } = readSettingsPath(pathname)

  // Replacing the history entry keeps Back from landing on the bare address and being sent forward
  // again.
  if (section === null) return <Navigate replace to={`${prefix}/general`} />
  if (MOVED.includes(section)) {
    // Keeps the query that came along: /settings/extensions?tab=a becomes
    // /integrations?tab=a&section=extensions. A section already in the query is overwritten.
    const query = new URLSearchParams(search)
    query.set('section', section)
    return <Navigate replace to={`/integrations?${query}`} />
  }
  // The flags are awaited as well as the store, because the choice of tabs depends on both.
  if (isLoading || isConfigLoading) return <PageSkeleton statCards={0} showHeaderAction={false} />
  if (!hasStore) {
    return (
      <EmptyState
        icon={<Store />}
        title="No Store Selected"
        description="Please select a store to manage settings."
      />
    )
  }
  // The null check keeps a signed-out state from counting as owner. A flag counts as on only when
  // it is exactly true, so a missing one is off.
  const context = {
    isOwner: user !== null && store?.owner_id === user.id,
    marketplaceEnabled: flags['storefront.marketplace_enabled'] === true,
    hasPayouts: flags['payouts.operator_managed'] === true,
  }
  return (
    <div className="flex max-w-6xl flex-col gap-4">
      <PageHeader
        title="Settings"
        actions={
          <Link to="/profile" className={buttonStyles()}>
            <UserRound aria-hidden="true" />
            My Profile
          </Link>
        }
      />
      <SettingsSelector prefix={prefix} section={section} groups={visibleSettingsGroups(context)} />
      <div className="-mx-4 border-line border-y bg-surface p-4 empty:hidden sm:mx-0 sm:rounded-xl sm:border sm:p-6">
        {renderSettingsSection(section, context)}
      </div>
    </div>
  )
}
