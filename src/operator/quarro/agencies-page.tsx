/*
 * Shows the agencies that run Quarro under their own brand, with their size and the state of their
 * custom domains. The list state holds only a page number, which selects the query; QuarroPage
 * receives that query and passes the loaded answer to the render function. There the domain
 * statuses are used twice, for the badge on each domain and for the warning above the list, and
 * both rely on the same test for a domain still being verified.
 */
import { useQuery } from '@tanstack/react-query'
import { Building2, Globe } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { plural } from '@/foundation/text/plural'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { useListState } from '@/shared/lists/use-list-state'
import { StatusBadge, type Tone } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import type { QuarroAgency } from './quarro-answers'
import { QuarroPage } from './quarro-page'
import { agenciesQuery, QUARRO_PAGE_SIZE } from './quarro-service'
import { TwoLines } from './two-lines'

/**
 * Compares in lower case, so Pending and pending count alike. Both the badge tone and the warning
 * count use this, which keeps them in agreement.
 */
const isVerifying = (status: string) =>
  ['pending', 'verifying', 'pending_validation'].includes(status.toLowerCase())

/**
 * Anything that is neither working nor being verified counts as a problem, including a status not
 * known here. For example, Active gives success, pending_validation gives warning, and failed
 * gives danger.
 */
function domainStatusTone(status: string): Tone {
  if (['active', 'valid'].includes(status.toLowerCase())) return 'success'
  return isVerifying(status) ? 'warning' : 'danger'
}

/**
 * An agency without domains gets a dash, so the cell is not blank. The hostname is the React key,
 * so it has to be unique within one agency.
 */
function domainsOf({ domains }: QuarroAgency) {
  if (domains.length === 0) return '—'
  return domains.map(({ hostname, status }) => (
    <span key={hostname} className="flex flex-wrap items-center gap-1.5 py-0.5">
      <Globe aria-hidden="true" className="size-3.5 text-ink-faint" />
      {hostname}
      <StatusBadge tone={domainStatusTone(status)}>{humanizeSnakeCase(status)}</StatusBadge>
    </span>
  ))
}

export default function QuarroAgenciesPage() {
  // There are no filters to keep, only the page. The page size is the constant exported next to
  // the query, so the footer's arithmetic matches the pages that are requested.
  const list = useListState({ filters: {}, pageSize: QUARRO_PAGE_SIZE })
  const query = useQuery(agenciesQuery(list.page))
  const zone = useStoreTimezone()
  return (
    <QuarroPage
      title="Quarro Agencies"
      description="Agencies running Quarro under their own brand, their clients, and whether their custom domains are actually serving."
      notAvailable="The Quarro this deployment points at does not report agencies yet."
      query={query}
      skeleton={{ statCards: 0, body: 'table' }}
    >
      {({ agencies, total }) => {
        // Counts domains, not agencies, and only those on the loaded page. If one agency has two
        // domains pending and another has one verifying and one active, this is 3. Domains with a
        // danger badge are left out, since the notice is about verification that has yet to
        // finish.
        const waiting = agencies
          .flatMap(({ domains }) => domains)
          .filter(({ status }) => isVerifying(status)).length
        // The total from the answer goes to the footer, because the agencies array covers just the
        // current page. The notice comes first, and is left out entirely when nothing is waiting.
        return (
          <>
            {waiting > 0 && (
              <Notice tone="warning">
                {waiting} custom {plural(waiting, 'domain is', 'domains are')} not serving yet. Until a domain
                finishes verifying, that agency's clients cannot reach their storefront — and it usually gets
                reported as an outage rather than a domain problem.
              </Notice>
            )}
            <ResponsiveDataList
              label="Agencies"
              items={agencies}
              rowKey={(agency) => agency.id}
              primary={(agency) => agency.name}
              secondary={(agency) => agency.ownerEmail}
              columns={[
                {
                  key: 'agency',
                  header: 'Agency',
                  mobile: 'hidden',
                  // On mobile this column is hidden, and the name and owner's email appear through
                  // the primary and secondary props instead.
                  cell: (agency) => <TwoLines detail={agency.ownerEmail}>{agency.name}</TwoLines>,
                },
                {
                  key: 'members',
                  header: 'Members',
                  numeric: true,
                  mobile: 'meta',
                  cell: (agency) => agency.memberCount.toLocaleString(),
                },
                {
                  key: 'clients',
                  header: 'Clients',
                  numeric: true,
                  mobile: 'meta',
                  cell: (agency) => agency.clientCount.toLocaleString(),
                },
                { key: 'domains', header: 'Domains', mobile: 'meta', cell: domainsOf },
                {
                  key: 'created',
                  header: 'Created',
                  mobile: 'meta',
                  // Given in the store's time zone, so the calendar day can differ from the one in
                  // the stored timestamp.
                  cell: (agency) => formatStoreDate(agency.createdAt, zone),
                },
              ]}
              empty={
                <EmptyState
                  icon={<Building2 />}
                  title="No agencies"
                  description="No agency is running Quarro under its own brand yet. They will appear here as soon as the first one is set up."
                />
              }
            />
            <PaginationFooter {...list.pagination(total)} label="agencies" />
          </>
        )
      }}
    </QuarroPage>
  )
}
