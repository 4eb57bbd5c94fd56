/*
 * Lists the generator's workspaces page by page, with a search that works in the browser on the
 * loaded page alone. The query depends only on the page number, so typing sends no request. The
 * rows pass through the filter on each render, while the pagination goes on using the total for
 * all workspaces. Owners fall back from name to email to a fixed word, and the same helper serves
 * both layouts.
 */
import { useQuery } from '@tanstack/react-query'
import { Layers } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { useListState } from '@/shared/lists/use-list-state'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Toolbar } from '@/ui/toolbar'
import type { QuarroWorkspace } from './quarro-answers'
import { QuarroPage } from './quarro-page'
import { QUARRO_PAGE_SIZE, workspacesQuery } from './quarro-service'
import { TwoLines } from './two-lines'

/**
 * The fallbacks rely on || because a missing name or email is parsed as '', not null.
 */
const ownerOf = ({ ownerName, ownerEmail }: QuarroWorkspace) => ownerName || ownerEmail || 'Unknown'

export default function QuarroWorkspacesPage() {
  const list = useListState({ filters: {}, pageSize: QUARRO_PAGE_SIZE })
  // Not one of the list's filters: it narrows the open page, and must not go back to the first.
  const [search, setSearch] = useState('')
  // The search is left out of the key on purpose: it never reaches the generator, and the same
  // rows serve whatever is typed.
  const query = useQuery(workspacesQuery(list.page))
  const zone = useStoreTimezone()
  return (
    <QuarroPage
      title="Quarro Workspaces"
      description="Who is building on Quarro, and who they build with."
      query={query}
      skeleton={{ statCards: 0, body: 'table' }}
    >
      {({ workspaces, total }) => {
        // Tests the rows before the search is applied, so this message means that the page came
        // back empty. A search that matches nothing goes on to the list below, which keeps the
        // search box on screen for changing the text.
        if (workspaces.length === 0)
          return (
            <Card>
              <EmptyState
                icon={<Layers />}
                title="No workspaces yet"
                description="Workspaces appear here once someone builds a storefront on Quarro."
              />
            </Card>
          )
        // Both sides are compared in lower case: " ANN " becomes "ann" and finds "Joanna". A blank
        // search becomes '', which every string includes, so all the rows stay.
        const sought = search.trim().toLowerCase()
        // One match among the three fields is enough. The schema makes each of them a string, so
        // toLowerCase needs no null check.
        const shownWorkspaces = workspaces.filter((row) =>
          [row.name, row.ownerEmail, row.ownerName].some((text) => text.toLowerCase().includes(sought)),
        )
        return (
          <div>
            <Toolbar className="mb-3">
              <SearchField
                label="Search workspaces on this page"
                placeholder="Search this page by workspace or owner"
                value={search}
                onValueChange={setSearch}
              />
            </Toolbar>
            <ResponsiveDataList
              label="Workspaces"
              items={shownWorkspaces}
              rowKey={(row) => row.id}
              primary={(row) => row.name}
              secondary={ownerOf}
              columns={[
                {
                  key: 'name',
                  header: 'Workspace',
                  mobile: 'hidden',
                  cell: (row) => <TwoLines>{row.name}</TwoLines>,
                },
                {
                  key: 'owner',
                  header: 'Owner',
                  mobile: 'hidden',
                  // The email is the detail only beside a name. Without a name, ownerOf already
                  // shows the email as the first line, and the detail is ''.
                  cell: (row) => <TwoLines detail={row.ownerName && row.ownerEmail}>{ownerOf(row)}</TwoLines>,
                },
                {
                  key: 'members',
                  header: 'Members',
                  numeric: true,
                  mobile: 'meta',
                  cell: (row) => row.memberCount.toLocaleString(),
                },
                {
                  key: 'created',
                  header: 'Created',
                  mobile: 'meta',
                  cell: (row) => formatStoreDate(row.createdAt, zone),
                },
              ]}
            />
            {search && (
              <p className="mt-3 text-ink-soft text-xs">
                {`Showing ${shownWorkspaces.length} of ${workspaces.length} on this page. Search narrows the current page only.`}
              </p>
            )}
            <PaginationFooter {...list.pagination(total)} label="workspaces" />
          </div>
        )
      }}
    </QuarroPage>
  )
}
