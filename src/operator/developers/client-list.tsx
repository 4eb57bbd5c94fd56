/*
 * Lists the registered connect clients one page at a time and lets an operator switch each one on
 * or off or open it for editing. The list state from useListState feeds usePagedQuery, which runs
 * clientsQuery; its rows fill the table and its total feeds the pagination footer. A switch goes
 * through setConnectClientActive and names REVIEW_KEY as the data to refresh. Manage stores the
 * clicked row, and while one is stored the editor is mounted beside the list.
 */
import { AppWindow } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import type { ConnectClient } from '@/services/connect/records'
import { WebsiteLink } from '@/shared/connect/app-card'
import { AppLogo } from '@/shared/connect/app-logo'
import { ConnectStatusBadge } from '@/shared/connect/connect-status-badge'
import { ScopeChips } from '@/shared/connect/scope-chips'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { ConnectClientEditor } from './connect-client-editor'
import { clientsQuery, REVIEW_KEY, REVIEW_PAGE_SIZE, setConnectClientActive } from './review-service'

/**
 * Serves twice: as the Client column and as the list's primary content. A client whose website is
 * null or empty gets no second line, so the link is never given an empty address.
 */
const identity = ({ logo_url, name, website }: ConnectClient) => (
  <span className="flex items-center gap-3">
    <AppLogo url={logo_url} className="size-8" />
    <span className="min-w-0">
      <span className="block font-medium text-ink">{name}</span>
      {website && (
        <span className="block font-normal text-xs">
          <WebsiteLink url={website} />
        </span>
      )}
    </span>
  </span>
)

/**
 * The Client column is hidden on mobile because the same identity cell is also handed to the list
 * as its primary content.
 */
const COLUMNS: DataListColumn<ConnectClient>[] = [
  { key: 'client', header: 'Client', cell: identity, mobile: 'hidden' },
  {
    key: 'id',
    header: 'Client ID',
    headerClassName: 'normal-case',
    cell: ({ client_id }) => <span className="font-mono text-xs">{client_id}</span>,
  },
  {
    key: 'scopes',
    header: 'Scopes',
    tablet: 'hidden',
    cell: ({ allowed_scopes }) => <ScopeChips scopes={allowed_scopes} limit={4} />,
  },
  { key: 'status', header: 'Status', cell: ({ status }) => <ConnectStatusBadge status={status} /> },
]

export function ClientList() {
  // The filters object is empty because the client query reads only the row range, unlike the
  // application queue, which also filters by status.
  const list = useListState({ filters: {}, pageSize: REVIEW_PAGE_SIZE })
  const query = usePagedQuery(list, clientsQuery)
  // Holds the whole row as it was when Manage was clicked, not just its id. The editor fills its
  // form from this object and later passes it to updateConnectClient as the state the operator
  // saw, so the two must stay the same snapshot.
  const [editing, setEditing] = useState<ConnectClient | null>(null)
  // One mutation serves every row. Its pendingInput is the client being switched, and comparing
  // client_id with it marks only that row's switch as busy.
  const toggle = useAppMutation({
    // Takes the row as displayed and sends the opposite of its flag: a client shown with is_active
    // true is sent false. The backend receives the wanted state, not an instruction to flip.
    mutationFn: ({ client_id, is_active }: ConnectClient) => setConnectClientActive(client_id, !is_active),
    invalidates: [REVIEW_KEY],
    // The second argument is the row from before the change, so the wording is reversed on
    // purpose: is_active true means the client has just been disabled.
    successToast: (_, { is_active }) => `Client ${is_active ? 'disabled' : 'enabled'}`,
    errorToast: 'Failed',
  })
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <QueryState
        query={query}
        errorTitle="Failed to load clients"
        empty={
          <EmptyState
            icon={<AppWindow />}
            title="No registered clients"
            description="Approved applications appear here as active clients."
          />
        }
      >
        {({ rows }) => (
          <ResponsiveDataList
            label="Clients"
            items={rows}
            columns={COLUMNS}
            rowKey={({ client_id }) => client_id}
            primary={identity}
            actionsHeader="Active"
            actions={(client) => (
              <span className="flex items-center gap-3">
                <ToggleSwitch
                  aria-label={`${client.name} is active`}
                  title={client.is_active ? 'Disable' : 'Enable'}
                  checked={client.is_active}
                  busy={toggle.pendingInput?.client_id === client.client_id}
                  onCheckedChange={() => toggle.mutate(client)}
                />
                <Button size="sm" variant="ghost" onClick={() => setEditing(client)}>
                  Manage
                </Button>
              </span>
            )}
          />
        )}
      </QueryState>
      {query.data && <PaginationFooter label="clients" {...list.pagination(query.data.total)} />}
      {editing && <ConnectClientEditor client={editing} onClose={() => setEditing(null)} />}
    </div>
  )
}
