import { Megaphone, Store } from 'lucide-react'
import type { ReactNode } from 'react'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useCurrentStore } from '@/foundation/store/use-store'
import { EmptyState } from '@/ui/empty-state'
import { PageSkeleton } from '@/ui/page-skeleton'

interface AdvertisingGateProps {
  /** What the page manages, in lower case and in the plural. */
  subject: string
  unavailable: { title: string; description: string }
  children: ReactNode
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
  if (store.hasStore) return children
  return (
    <EmptyState
      icon={<Store />}
      title="No Store Selected"
      description={`Please select a store to manage ${subject}.`}
    />
  )
}
