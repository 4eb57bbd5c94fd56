/*
 * Builds the operator sidebar from the caller's capabilities and the deployment flags.
 * `arrangeNavigation` splits the entries into pinned links, collapsible groups and loose links,
 * which are drawn in that order. One extra input, whether any agency applications exist, is
 * fetched only when it can matter.
 */
import { useQuery } from '@tanstack/react-query'
import { useLocation } from 'react-router'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { NavGroup } from '@/shared/navigation/nav-group'
import { isWithin } from '@/shared/navigation/nav-path'
import { Sidebar, SidebarLink, type SidebarProps } from '@/shared/navigation/sidebar'
import { agencyApplicationsQuery } from '../agencies/agencies-service'
import { useOperatorCapabilities } from '../use-operator-capabilities'
import { arrangeNavigation } from './arrange-navigation'
import type { OperatorNavItem } from './navigation'

export function OperatorSidebar({ onExpandedChange }: Pick<SidebarProps, 'onExpandedChange'>) {
  const { pathname } = useLocation()
  const { capabilities, hasCapability } = useOperatorCapabilities()
  const { flags } = useDeploymentConfig()
  // The applications are requested only with the marketplace flag strictly `true` and the
  // `agency_admin` capability present. Other operators cause no request.
  const mayHide = flags['storefront.marketplace_enabled'] === true && hasCapability('agency_admin')
  // The empty default covers a disabled, loading or failed query alike: `arrangeNavigation` then
  // gets `false`, as if there were no applications.
  const { data: applications = [] } = useQuery({ ...agencyApplicationsQuery, enabled: mayHide })
  const { pinned, groups, loose } = arrangeNavigation(capabilities, flags, applications.length > 0)
  // Each console path starts with `/super`, so a prefix test would keep the home link lit
  // everywhere. The pattern accepts `/super` and `/super/` but not `/super/profile`; other links
  // go through `isWithin`.
  const isActive = (to: string) => (to === '/super' ? /^\/super\/?$/.test(pathname) : isWithin(pathname, to))
  return (
    <Sidebar
      onExpandedChange={onExpandedChange}
      head={(wide) => (
        <span className="font-semibold text-lg text-white tracking-tight">{wide ? PRODUCT_NAME : 'MV'}</span>
      )}
      foot={
        <div className="whitespace-nowrap px-6 py-3">
          <p className="font-medium text-ink-faint text-xs tracking-wider">SUPER ADMIN</p>
          <p className="font-medium text-ink text-sm">{PRODUCT_NAME}</p>
        </div>
      }
    >
      {(menu) => {
        // `menu` is spread into each link so that it follows the sidebar's present state. Groups
        // get `wide` and `onNavigate` by hand instead, and store their state under a key made from
        // the label, so renaming a group starts a new entry.
        const link = ({ to, label, icon }: OperatorNavItem) => (
          <SidebarLink key={to} item={{ name: label, to, icon }} active={isActive(to)} {...menu} />
        )
        return (
          <>
            {pinned.map(link)}
            {groups.map(({ label, icon, items }) => (
              <NavGroup
                key={label}
                name={label}
                icon={icon}
                isExpanded={menu.wide}
                onNavigate={menu.onNavigate}
                storageKey={`sa-nav-group:${label}`}
              >
                {items.map((item) => ({ name: item.label, to: item.to }))}
              </NavGroup>
            ))}
            {loose.map(link)}
          </>
        )
      }}
    </Sidebar>
  )
}
