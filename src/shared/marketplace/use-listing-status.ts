import { useQuery } from '@tanstack/react-query'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useStoreId } from '@/foundation/store/use-store'
import { listingStatusQuery } from '@/services/online-store/listing-review'

/** Where the store stands with the marketplace; undefined elsewhere, and for those who don't submit its products. */
export function useListingStatus() {
  const storeId = useStoreId()
  const { flags } = useDeploymentConfig()
  const { mayDo } = usePermissions()
  const enabled = flags['storefront.marketplace_enabled'] === true && mayDo('submit_listing')
  return useQuery({ ...listingStatusQuery(storeId), enabled }).data
}
