/*
 * Gathers what the menu depends on from the deployment, the person and the store, and hands it to
 * composeMenu, which is run again only when one of these inputs changes.
 */
import { useMemo } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useBranding } from '@/foundation/deployment/use-branding'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useHiddenProviders } from '@/services/integrations/use-hidden-providers'
import { composeMenu, type Menu } from './navigation'

/** The menu of the signed-in person in the open store. */
export function useMenu(): Menu {
  const b2b = useB2BEnabled()
  const { flags } = useDeploymentConfig()
  const { mayOpen } = usePermissions()
  const { branding, isAgency } = useBranding()
  const { user } = useAuth()
  const { store } = useCurrentStore()
  // Without a store this is false, as is an unset value.
  const wholesaleOnly = store?.wholesale_only === true
  // The null check comes first, so user.id is never read while nobody is signed in.
  const isOwner = user !== null && store?.owner_id === user.id
  const hiddenProviders = useHiddenProviders()
  const appearance = isAgency ? branding.appearance?.nav : undefined
  // The last two arguments are read from flags, so flags in the dependency list covers them. A new
  // input from elsewhere has to be added there, or the menu would keep its old value.
  return useMemo(
    () =>
      composeMenu({
        b2b,
        wholesaleOnly,
        flags,
        mayOpen,
        appearance,
        hiddenProviders,
        isOwner,
        marketplaceEnabled: flags['storefront.marketplace_enabled'] === true,
        hasPayouts: flags['payouts.operator_managed'] === true,
      }),
    [b2b, wholesaleOnly, flags, mayOpen, appearance, hiddenProviders, isOwner],
  )
}
