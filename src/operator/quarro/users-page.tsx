/*
 * Lists the generator's accounts page by page, with a search that the generator carries out and an
 * unlock action for locked accounts. The list state holds the page and the typed text; the
 * debounced text and the page form the query key, so a change in either fetches another result.
 * Choosing the action on a row stores that user, which opens the dialog, and closing the dialog
 * clears it. The reason and the request belong to the dialog, not to this page.
 */
import { useQuery } from '@tanstack/react-query'
import { LockOpen, Users } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { useListState } from '@/shared/lists/use-list-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { Toolbar } from '@/ui/toolbar'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import type { QuarroUser } from './quarro-answers'
import { QuarroPage } from './quarro-page'
import { QUARRO_PAGE_SIZE, usersQuery } from './quarro-service'
import { TwoLines } from './two-lines'
import { UnlockDialog } from './unlock-dialog'

/**
 * Suspension is tested first, so an account that is both suspended and locked shows as Suspended.
 * lockedUntil is '' when the answer has none, which makes it usable as a flag.
 */
function statusOf({ isSuspended, lockedUntil }: QuarroUser) {
  if (isSuspended) return <StatusBadge tone="danger">Suspended</StatusBadge>
  return lockedUntil ? (
    <StatusBadge tone="warning">Locked out</StatusBadge>
  ) : (
    <StatusBadge tone="success">Active</StatusBadge>
  )
}

const nameOf = (user: QuarroUser) => user.displayName || user.email
/**
 * Gives '' when there is no display name: nameOf shows the email then, and a second line would
 * repeat it.
 */
const emailOf = (user: QuarroUser) => user.displayName && user.email

export default function QuarroUsersPage() {
  // The search is one of the list's filters here because it changes which rows the generator
  // returns, and with them the total that the pagination uses.
  const list = useListState({ filters: { search: '' }, pageSize: QUARRO_PAGE_SIZE })
  // Trimmed before the delay, so a trailing space starts no new request. The search box keeps the
  // raw text from the list state; otherwise a space typed between two words would vanish at once.
  const search = useDebouncedValue(list.filters.search.trim())
  // While a new page or search loads, the previous rows stay as placeholder data. This also keeps
  // the search box mounted: a pending query would make QuarroPage return its skeleton and take the
  // box, with its focus, off the screen in the middle of typing.
  const query = useQuery(usersQuery(list.page, search))
  // Holds the row as it was when its action was clicked, and null while no dialog is open. The
  // action appears only for a user who is locked and not suspended, since unlocking leaves a
  // suspension in place.
  const [unlocking, setUnlocking] = useState<QuarroUser | null>(null)
  const zone = useStoreTimezone()
  return (
    <QuarroPage
      title="Quarro Users"
      description="Everyone with a Quarro account, the workspace they belong to, and how many storefronts they have built."
      notAvailable="The Quarro this deployment points at does not serve the user roster yet. This page reports real figures as soon as it does, and shows nothing until then."
      query={query}
      skeleton={{ statCards: 4, body: 'table' }}
    >
      {({ users, total, signupTrend }) => (
        <>
          <StatGrid>
            <StatCard label="Users" value={total.toLocaleString()} />
            <StatCard
              label="Signups (30 days)"
              value={signupTrend.reduce((sum, { count }) => sum + count, 0).toLocaleString()}
            />
            <StatCard label="Locked out" value={users.filter((user) => user.lockedUntil).length} />
            <StatCard label="Suspended" value={users.filter((user) => user.isSuspended).length} />
          </StatGrid>
          <div>
            <Toolbar
              className="mb-3"
              end={
                <span className="text-ink-soft text-sm">{`Showing ${users.length} of ${total.toLocaleString()}`}</span>
              }
            >
              <SearchField
                label="Search by email or name"
                value={list.filters.search}
                onValueChange={(text) => list.setFilters({ search: text })}
              />
            </Toolbar>
            <ResponsiveDataList
              label="Users"
              items={users}
              rowKey={(user) => user.id}
              primary={nameOf}
              secondary={emailOf}
              trailing={statusOf}
              columns={[
                {
                  key: 'user',
                  header: 'User',
                  mobile: 'hidden',
                  // Shares its helpers with the compact row. With a display name the email goes
                  // underneath; without one the email is the only line.
                  cell: (user) => <TwoLines detail={emailOf(user)}>{nameOf(user)}</TwoLines>,
                },
                {
                  key: 'workspace',
                  header: 'Workspace',
                  mobile: 'meta',
                  // A missing workspace name is '' after parsing, so the dash needs || and would
                  // not appear with ??.
                  cell: (user) => user.workspaceName || '—',
                },
                {
                  key: 'storefronts',
                  header: 'Storefronts',
                  numeric: true,
                  mobile: 'meta',
                  cell: (user) => user.storefrontCount.toLocaleString(),
                },
                { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
                {
                  key: 'joined',
                  header: 'Joined',
                  mobile: 'meta',
                  cell: (user) => formatStoreDate(user.createdAt, zone),
                },
              ]}
              actionsHeader="Actions"
              actions={(user) =>
                user.lockedUntil &&
                !user.isSuspended && (
                  <IconButton
                    label="Clear the failed-login lockout"
                    icon={<LockOpen />}
                    size="sm"
                    onClick={() => setUnlocking(user)}
                  />
                )
              }
              empty={
                <EmptyState
                  icon={<Users />}
                  title="No users found"
                  description={
                    search ? 'No account matches that search.' : 'Nobody has signed up for Quarro yet.'
                  }
                />
              }
            />
            <PaginationFooter {...list.pagination(total)} />
          </div>
          {unlocking && <UnlockDialog user={unlocking} onClose={() => setUnlocking(null)} />}
        </>
      )}
    </QuarroPage>
  )
}
