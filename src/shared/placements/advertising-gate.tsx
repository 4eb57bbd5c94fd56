import { Megaphone, Store } from 'lucide-react'
import type { ReactNode } from 'react'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useListingStatus } from '@/shared/marketplace/use-listing-status'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PageSkeleton } from '@/ui/page-skeleton'

interface AdvertisingGateProps {
  /** What the page manages, in lower case and in the plural. */
  subject: string
  unavailable: { title: string; description: string }
  children: ReactNode
}

/** Before they fill in what would be refused. */
function ApprovalNotice() {
  if (useListingStatus()?.marketplace_status !== 'pending_approval') return null
  return <Notice className="mb-4">You can take part once the marketplace has approved your store.</Notice>
}

/** For a merchant's pages that need an open store on a marketplace with advertising turned on. */
export function AdvertisingGate({ subject, unavailable, children }: AdvertisingGateProps) {
  const { flags, isLoading } = useDeploymentConfig()
  const store = useCurrentStore()
  if (isLoading || (store.isLoading && !store.hasStore)) return <PageSkeleton statCards={0} />
  if (!flags['storefront.marketplace_enabled'] || !flags['advertising.enabled']) {
    return (
      <>
        <h1 className="sr-only">{subject}</h1>
        <EmptyState icon={<Megaphone />} {...unavailable} />
      </>
    )
  }
  if (store.hasStore) {
    return (
      <>
        <ApprovalNotice />
        {children}
      </>
    )
  }
  return (
    <EmptyState
      icon={<Store />}
      title="No Store Selected"
      description={`Please select a store to manage ${subject}.`}
    />
  )
}
