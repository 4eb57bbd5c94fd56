/*
 * Renders the landing page of the agency console: a header, the go-live panel, merchant figures
 * and, outside marketplace mode, a storefront builder card. The member's read access decides
 * whether the merchant counts are requested and shown at all, and the agency's status decides
 * where the go-live panel sits. The first load of the counts holds back the whole page, while a
 * failure is reported in place of the figures.
 */
import { useQuery } from '@tanstack/react-query'
import { Clock, Store, Users } from 'lucide-react'
import { Link } from 'react-router'
import { agencyDisplayName } from '@/foundation/auth/user-agencies'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { includedAddress } from '@/services/agencies/agency-service'
import { AgencyGoLivePanel } from '@/shared/agencies/agency-go-live-panel'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { clientCountsQuery } from '../merchants/merchants-service'
import { useAgency, useMayRead } from '../use-agency'
import { StorefrontBuilderCard } from './storefront-builder-card'

export default function AgencyHomePage() {
  const { agency } = useAgency()
  const { mode } = useDeploymentConfig()
  const hasMerchants = useMayRead()('merchants')
  // A member who may not read merchants does not trigger this request.
  const counts = useQuery({ ...clientCountsQuery(agency.id), enabled: hasMerchants })
  // A disabled query with no data stays pending, so without the hasMerchants test such a member
  // would see the skeleton forever.
  if (hasMerchants && counts.isPending) return <PageSkeleton statCards={3} body="none" />
  const isLive = agency.status === 'active'
  // Built once and placed in one of two spots: above the figures until the agency is active, below
  // them afterwards.
  const readiness = (
    <Card>
      <AgencyGoLivePanel agencyId={agency.id} />
    </Card>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader title={agencyDisplayName(agency)} description={includedAddress(agency)} />
      {!isLive && readiness}
      {hasMerchants && (
        <QueryState query={counts} errorTitle="Could not load your merchants">
          {({ live, awaiting, total }) => (
            <StatGrid>
              {[
                { label: 'Active merchants', icon: <Store />, value: live, detail: 'Live stores' },
                { label: 'Awaiting accept', icon: <Clock />, value: awaiting, detail: 'Pending invitations' },
                { label: 'Total merchants', icon: <Users />, value: total, detail: 'All accounts' },
              ].map(({ value, ...figure }) => (
                <Link key={figure.label} to="/agency/clients" className="focus-ring block min-w-0 rounded-xl">
                  <StatCard
                    {...figure}
                    value={value.toLocaleString()}
                    className="h-full transition-colors hover:border-line-strong"
                  />
                </Link>
              ))}
            </StatGrid>
          )}
        </QueryState>
      )}
      {isLive && readiness}
      {mode !== 'marketplace' && <StorefrontBuilderCard agency={agency} />}
    </div>
  )
}
