/*
 * Shows a store's audit entries as a list that can be searched, filtered by record type and actor,
 * and paged. The entries come in whole as a prop, so all narrowing happens in the browser: the
 * filters held by useListState reduce them to the matches, and the current page is cut from those.
 * The footer gets the number of matches rather than of entries, so that its pages fit the filtered
 * list.
 */
import { History } from 'lucide-react'
import { capitalize } from '@/foundation/text/words'
import type { AuditLogEntry } from '@/foundation/users/audit-log-service'
import { useListState } from '@/shared/lists/use-list-state'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { ActivityEntry } from './activity-entry'
import { nameRecord } from './audit-labels'

/**
 * Each value is compared with actor_type exactly as stored, so only the labels are free to change.
 * The falsy value of the first option switches the filter off.
 */
const ACTORS = [
  { value: '', label: 'Anyone' },
  { value: 'user', label: 'Team members' },
  { value: 'super_admin', label: 'Support' },
  { value: 'system', label: 'Automated' },
  { value: 'legacy', label: 'Archived' },
]

export function ActivityLog({ entries }: { entries: AuditLogEntry[] }) {
  // Has to stay above the early return for an empty log: React needs the same hooks to run on each
  // render, and entries may arrive later.
  const list = useListState({ filters: { search: '', entityType: '', actorType: '' }, pageSize: 12 })
  if (entries.length === 0) {
    return (
      <EmptyState
        icon={<History />}
        title="No activity yet"
        description="Changes to products, stock, money, settings, users and integrations will appear here."
      />
    )
  }

  const { search, entityType, actorType } = list.filters
  // Trimmed and lowercased once here, because each field is lowercased before the comparison: "
  // Stock " finds "stock added".
  const sought = search.trim().toLowerCase()
  // Built from all entries, not the matches, so choosing one type does not remove the others from
  // the menu. A missing type becomes an empty array, which flatMap drops.
  const entityTypes = [...new Set(entries.flatMap((entry) => entry.entity_type || []))].sort()
  const matchingEntries = entries.filter(
    (entry) =>
      (!entityType || entry.entity_type === entityType) &&
      (!actorType || entry.actor_type === actorType) &&
      [entry.action, entry.entity_label, entry.actor_email, entry.summary].some((text) =>
        text?.toLowerCase().includes(sought),
      ),
  )
  // Cut after filtering: with 30 matches and 12 a page, the last page holds 6.
  const shownEntries = list.pageOf(matchingEntries)

  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <Toolbar
        end={
          <p className="text-ink-soft text-sm tabular-nums">
            Showing {shownEntries.length} of {matchingEntries.length}
            {matchingEntries.length !== entries.length && ` (filtered from ${entries.length})`}
          </p>
        }
      >
        <SearchField
          label="Search by action, record, or person"
          value={search}
          onValueChange={(text) => list.setFilters({ search: text })}
        />
        <Select
          aria-label="Record type"
          className="sm:w-auto"
          options={[
            { value: '', label: 'All records' },
            ...entityTypes.map((value) => ({ value, label: capitalize(nameRecord(value)) })),
          ]}
          value={entityType}
          onValueChange={(value) => list.setFilters({ entityType: value })}
        />
        <Select
          aria-label="Actor"
          className="sm:w-auto"
          options={ACTORS}
          value={actorType}
          onValueChange={(value) => list.setFilters({ actorType: value })}
        />
      </Toolbar>
      <ul
        aria-label="Activity"
        className="divide-y divide-line-soft rounded-lg border border-line bg-surface empty:hidden"
      >
        {shownEntries.map((entry) => (
          <ActivityEntry key={entry.id} entry={entry} />
        ))}
      </ul>
      <PaginationFooter {...list.pagination(matchingEntries.length)} />
    </div>
  )
}
