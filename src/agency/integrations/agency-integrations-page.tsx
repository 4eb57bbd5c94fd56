/*
 * Shows the providers an agency can configure, with figures and a search above them. The page
 * loads the agency's stored integrations and hands them to the inner component, which joins them
 * by provider name to the fixed list of specs. A spec gets its card whether or not a stored row
 * exists, and the cards are grouped by tier. The search narrows only the cards: the figures, the
 * API specification and the custom fields stay as they are.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, KeyRound, Plug } from 'lucide-react'
import { useState } from 'react'
import { QueryState } from '@/shared/lists/query-state'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PageHeader } from '@/ui/page-header'
import { SearchField } from '@/ui/search-field'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { AgencyCustomFieldsCard } from '../custom-fields/agency-custom-fields-card'
import { useAgency } from '../use-agency'
import { ApiSpecificationCard } from './api-specification-card'
import { type AgencyIntegration, agencyIntegrationsQuery } from './integrations-service'
import { ProviderCard } from './provider-card'
import { AGENCY_INTEGRATION_PROVIDERS } from './providers'

/**
 * The order here is the order of the sections. A spec whose tier has no entry here would count as
 * a match but never be drawn.
 */
const TIERS = [
  { tier: 1, title: 'Marketing, catalog and accounting' },
  {
    tier: 2,
    title: 'Advertising',
    note: 'Google and Meta require their own developer approval, which they review and which takes time. Until you hold your own, advertising is not offered to your merchants.',
  },
]

function Integrations({ agencyId, configured }: { agencyId: string; configured: AgencyIntegration[] }) {
  const [search, setSearch] = useState('')
  // Filtering runs on each render over a spec's label and summary, so the section titles and notes
  // are not searched.
  const matches = AGENCY_INTEGRATION_PROVIDERS.filter(({ label, summary }) =>
    matchesSearch([label, summary], search),
  )
  // Configured counts stored rows and Live counts those switched on, so three rows with one off
  // show 3 and 2.
  return (
    <>
      <StatGrid className="lg:grid-cols-3">
        <StatCard
          label="Available to configure"
          value={AGENCY_INTEGRATION_PROVIDERS.length}
          icon={<Plug />}
        />
        <StatCard label="Configured" value={configured.length} icon={<KeyRound />} />
        <StatCard
          label="Live for merchants"
          value={configured.filter(({ enabled }) => enabled).length}
          icon={<CircleCheck />}
        />
      </StatGrid>
      <SearchField label="Search integrations" value={search} onValueChange={setSearch} />
      <ApiSpecificationCard agencyId={agencyId} />
      <AgencyCustomFieldsCard agencyId={agencyId} />
      {TIERS.map(({ tier, title, note }) => {
        // A tier left with no match drops its heading and note too. When both tiers are empty, the
        // message below takes their place.
        const specs = matches.filter((spec) => spec.tier === tier)
        return (
          specs.length > 0 && (
            <section key={tier} className="mt-2">
              <h2 className="font-semibold text-ink">{title}</h2>
              {note && <p className="text-ink-soft text-sm">{note}</p>}
              <div className="mt-3 grid gap-3 lg:grid-cols-2">
                {specs.map((spec) => (
                  <ProviderCard
                    key={spec.provider}
                    agencyId={agencyId}
                    spec={spec}
                    existing={configured.find(({ provider }) => provider === spec.provider)}
                  />
                ))}
              </div>
            </section>
          )
        )
      })}
      {matches.length === 0 && (
        <EmptyState
          icon={<Plug />}
          title={`No integrations match “${search}”`}
          description="Try a different search."
        />
      )}
    </>
  )
}

export default function AgencyIntegrationsPage() {
  const { agency } = useAgency()
  const query = useQuery(agencyIntegrationsQuery(agency.id))
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Integrations"
        description="The outside tools you offer your merchants, connected with your own credentials so they only ever see your brand."
      />
      <QueryState query={query} errorTitle="Could not load your integrations.">
        {(configured) => <Integrations agencyId={agency.id} configured={configured} />}
      </QueryState>
    </div>
  )
}
