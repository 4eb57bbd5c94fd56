import type { DeploymentFlags } from '@/foundation/deployment/deployment-flags'
import { isWithin } from '@/shared/navigation/nav-path'
import { holdsCapability } from '../capabilities'
import {
  OPERATOR_NAV_GROUPS,
  OPERATOR_NAV_ITEMS,
  OPERATOR_PINNED_PATHS,
  type OperatorNavItem,
} from './navigation'

export const HEALTH_METRICS_FLAG = 'infra.show_health_metrics'

/** The entry with the longest path that covers this one. The router ignores letter case, so this does too. */
export function navItemAt(pathname: string): OperatorNavItem | undefined {
  return OPERATOR_NAV_ITEMS.filter(({ to }) => isWithin(pathname.toLowerCase(), to)).sort(
    (a, b) => b.to.length - a.to.length,
  )[0]
}

/** The flag without which the entry's page doesn't open. `flagOff` only hides an entry. */
export function requiredFlag(item: OperatorNavItem | undefined): string | undefined {
  return item?.brellixOnly ? HEALTH_METRICS_FLAG : item?.flagOn
}

function isOffered(item: OperatorNavItem, flags: DeploymentFlags, hasAgencies: boolean): boolean {
  if (item.always) return true
  const flag = requiredFlag(item)
  if (flag) return Boolean(flags[flag])
  return item.flagOff !== undefined && (hasAgencies || !flags[item.flagOff])
}

const isPinned = ({ to }: OperatorNavItem) => OPERATOR_PINNED_PATHS.includes(to)
const isGrouped = ({ to }: OperatorNavItem) =>
  OPERATOR_NAV_GROUPS.some(({ childPaths }) => childPaths.includes(to))

/**
 * The sidebar from top to bottom. A group left with one entry is shown as that entry. A marketplace shows the pages of
 * agencies only where one has applied.
 */
export function arrangeNavigation(
  capabilities: readonly string[] | null,
  flags: DeploymentFlags,
  hasAgencies = false,
) {
  const visible = OPERATOR_NAV_ITEMS.filter(
    (item) => holdsCapability(capabilities, item.capability) && isOffered(item, flags, hasAgencies),
  )
  const unpinned = visible.filter((item) => !isPinned(item))
  const groups = OPERATOR_NAV_GROUPS.map((group) => ({
    ...group,
    items: group.childPaths.flatMap((path) => unpinned.filter(({ to }) => to === path)),
  }))
  return {
    pinned: visible.filter(isPinned),
    groups: groups.filter(({ items }) => items.length > 1),
    loose: [
      ...unpinned.filter((item) => !isGrouped(item)),
      ...groups.flatMap(({ items }) => (items.length === 1 ? items : [])),
    ],
  }
}
