import { useMemo } from 'react'
import { useAuth } from '@/foundation/use-auth'
import { useB2BEnabled } from '@/foundation/use-b2b-enabled'
import { useBranding } from '@/foundation/use-branding'
import { useDeploymentConfig } from '@/foundation/use-deployment-config'
import { usePermissions } from '@/foundation/use-permissions'
import { useCurrentStore } from '@/foundation/use-store'
import { composeMenu, type Menu } from './navigation'

/** The menu of the signed-in person in the open store. */
export function useMenu(): Menu {
  const b2b = useB2BEnabled()
  const { flags } = useDeploymentConfig()
  const { permissions } = usePermissions()
  const { branding, isAgency } = useBranding()
  const { user } = useAuth()
  const { store } = useCurrentStore()
  const isOwner = user !== null && store?.owner_id === user.id
  const appearance = isAgency ? branding.appearance?.nav : undefined
  return useMemo(
    () =>
      composeMenu({
        b2b,
        flags,
        hasPermission: (permission) => permissions.includes('all') || permissions.includes(permission),
        appearance,
        isOwner,
        marketplaceEnabled: flags['storefront.marketplace_enabled'] === true,
      }),
    [b2b, flags, permissions, appearance, isOwner],
  )
}
