/*
 * Shows the current store's users as a searchable, paged list. The query's rows are filtered and
 * sorted here on each render, and the length of the result feeds the range text, the page slice
 * and the footer alike, so the three agree. Editing is left to the caller, whose props pass
 * straight through to the list.
 */
import { useQuery } from '@tanstack/react-query'
import type { Role } from '@/foundation/backend/records'
import { useStoreId } from '@/foundation/store/use-store'
import type { StoreUser } from '@/foundation/users/user-service'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { plainText } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { usersQuery } from './staff-service'
import { UserList } from './user-list'

interface UsersTabProps {
  roles: Role[]
  actorRole: string | null
  mayManage: boolean
  onEdit: (user: StoreUser) => void
}

export function UsersTab(props: UsersTabProps) {
  const query = useQuery(usersQuery(useStoreId()))
  const list = useListState({ filters: { search: '' }, pageSize: 10 })
  // The search and the user's texts both go through `plainText`, so they are compared in the same
  // form.
  const sought = plainText(list.filters.search.trim())
  // `filter` makes a new array, so the in-place `sort` leaves the cached query data untouched. A
  // user without a name is sorted by email, in among the names.
  const users = (query.data ?? [])
    .filter(({ name, email, role }) =>
      [name, email, role].some((text) => plainText(text ?? '').includes(sought)),
    )
    .sort((a, b) => (a.name || a.email).localeCompare(b.name || b.email))
  const { first, last } = list.rangeOf(users.length)

  return (
    <QueryState query={query} errorTitle="Failed to load data">
      {() => (
        <div ref={list.topRef} className="flex flex-col gap-3">
          <ListToolbar
            end={
              <p className="text-ink-soft text-sm tabular-nums">
                {`Showing ${first}-${last} of ${users.length} users`}
              </p>
            }
            list={list}
            label="Search users"
          />
          <UserList {...props} users={list.pageOf(users)} />
          <PaginationFooter {...list.pagination(users.length)} label="users" />
        </div>
      )}
    </QueryState>
  )
}
