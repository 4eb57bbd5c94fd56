/*
 * Lays out one application as a card for review: who applied and when, then the caller's buttons
 * or a status badge, then the details. It keeps no state and makes no decision; the page that
 * renders it passes in the buttons, the contact lines and the answers.
 */
import type { ReactNode } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { ReviewStatusBadge } from '../review-status-badge'
import type { ClosedStore } from './closed-stores'
import { ClosedStoresNotice } from './closed-stores-notice'

interface ApplicantCardProps {
  /**
   * Names just the columns the card reads, so a row of another table fits as well if it has them.
   */
  application: {
    business_name: string
    status: string
    created_at: string
    rejection_reason: string | null
    closed_stores: ClosedStore[]
  }
  /**
   * Nulls and empty strings are dropped before joining, so `['Ann', null]` shows as "Ann" without
   * a stray dot.
   */
  contact: (string | null)[]
  tag: string | null
  /** Without any, the status takes their place. */
  actions: ReactNode
  /**
   * They stand between the closed-store warning and the rejection reason, in a block that is
   * hidden while it has no content.
   */
  children: ReactNode
}

export function ApplicantCard({ application, contact, tag, actions, children }: ApplicantCardProps) {
  const timeZone = useStoreTimezone()
  return (
    <Card>
      <div className="grid gap-4 text-sm sm:grid-cols-[1fr_auto]">
        <div className="min-w-0 break-words">
          <div className="flex flex-wrap items-center gap-2">
            <h2 className="min-w-0 font-semibold text-base text-ink">{application.business_name}</h2>
            {tag && <Badge>{tag}</Badge>}
          </div>
          <p className="text-ink-soft">{contact.filter(Boolean).join(' · ')}</p>
          <p className="mt-1 text-ink-faint text-xs">
            Applied {formatStoreDateTime(application.created_at, timeZone)}
          </p>
        </div>
        {/* On phones the answers are read first. */}
        <div className="flex flex-wrap items-start gap-2 max-sm:order-last">
          {actions || <ReviewStatusBadge status={application.status} />}
        </div>
        <div className="flex min-w-0 flex-col gap-4 empty:hidden sm:col-span-2">
          <ClosedStoresNotice stores={application.closed_stores} />
          {children}
          {application.rejection_reason && (
            <p className="break-words text-danger-ink">
              <span className="font-medium">Rejected:</span> {application.rejection_reason}
            </p>
          )}
        </div>
      </div>
    </Card>
  )
}
