import { useQuery } from '@tanstack/react-query'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useStoreId } from '@/foundation/store/use-store'
import { listingStatusQuery } from '@/services/online-store/listing-review'

/** The products that the marketplace doesn't sell, with the reasons; none elsewhere. */
export function useRejectedProducts() {
  const storeId = useStoreId()
  const { flags } = useDeploymentConfig()
  const { mayDo } = usePermissions()
  const enabled = flags['storefront.marketplace_enabled'] === true && mayDo('submit_listing')
  return useQuery({ ...listingStatusQuery(storeId), enabled }).data?.rejected_items ?? []
}
