/*
 * Shared controls for screens whose records can be deleted and restored. They keep no state: the
 * caller owns the filter and carries out the restoring, while the age and the remaining days are
 * worked out from the deletion time at each render.
 */
import { ArchiveRestore } from 'lucide-react'
import { deletedAgoLabel, restoreDaysLeft } from '@/shared/deleted/deleted-ago'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { RESTORE_WINDOW_DAYS } from '@/ui/restore-window'
import { Select } from '@/ui/select'

/** From here on the remaining restore window is shown. */
const LAST_DAYS = 14

export type DeletedFilter = 'active' | 'deleted'

export interface DeletedFilterSelectProps {
  value: DeletedFilter
  onChange: (value: DeletedFilter) => void
  /**
   * Zero is treated like a missing count: the option then reads just "Deleted".
   */
  deletedCount?: number
  disabled?: boolean
}

/**
 * Whatever the select reports other than 'deleted' is passed on as 'active', so the caller gets no
 * value outside the type.
 */
export function DeletedFilterSelect({ value, onChange, deletedCount, disabled }: DeletedFilterSelectProps) {
  return (
    <Select
      aria-label="Show active or deleted records"
      className="w-auto min-w-36"
      value={value}
      disabled={disabled}
      onValueChange={(next) => onChange(next === 'deleted' ? 'deleted' : 'active')}
      options={[
        { value: 'active', label: 'Current' },
        { value: 'deleted', label: deletedCount ? `Deleted (${deletedCount})` : 'Deleted' },
      ]}
    />
  )
}

export interface RestoreButtonProps {
  /**
   * Null leaves the text beside the button empty.
   */
  deletedAt: string | null
  onRestore: () => void
  busy?: boolean
  label?: string
}

export function RestoreButton({ deletedAt, onRestore, busy = false, label = 'Restore' }: RestoreButtonProps) {
  const daysLeft = restoreDaysLeft(deletedAt)
  // The null check matters because JavaScript compares null as 0, which would mark a record
  // without a deletion time as ending. The limit is inclusive: 14 days left give the warning
  // colour and "14d left", 15 give neither. Zero reads "removed today", also once the window has
  // passed, since the count never goes below it.
  const isEnding = daysLeft !== null && daysLeft <= LAST_DAYS
  return (
    <span className="inline-flex items-center gap-2 whitespace-nowrap">
      <Button
        size="sm"
        icon={<ArchiveRestore aria-hidden="true" />}
        title={`Restore this record (recoverable for ${RESTORE_WINDOW_DAYS} days after deletion)`}
        busy={busy}
        onClick={onRestore}
      >
        {label}
      </Button>
      <span className={cn('text-xs', isEnding ? 'text-warning-ink' : 'text-ink-faint')}>
        {deletedAgoLabel(deletedAt)}
        {isEnding && ` · ${daysLeft === 0 ? 'removed today' : `${daysLeft}d left`}`}
      </span>
    </span>
  )
}

export interface DeletedEmptyStateProps {
  noun?: string
  /** There are deleted records, but the search finds none of them. */
  isFiltered?: boolean
}

export function DeletedEmptyState({ noun = 'records', isFiltered = false }: DeletedEmptyStateProps) {
  // Comes first, because the text further down says that nothing is deleted, which would be untrue
  // when only the search came up empty.
  if (isFiltered) {
    return (
      <EmptyState
        icon={<ArchiveRestore />}
        title={`No deleted ${noun} found`}
        description="Try another search."
      />
    )
  }
  return (
    <EmptyState
      icon={<ArchiveRestore />}
      title="Nothing deleted"
      description={`Deleted ${noun} appear here for ${RESTORE_WINDOW_DAYS} days, so you can bring them back.`}
    />
  )
}
