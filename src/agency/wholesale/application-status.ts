/*
 * Turns the status string of a supplier application into a label, a badge tone and a tab id. A
 * status the table lacks is shown as its raw text, with neither tone nor tab.
 */
import type { Tone } from '@/ui/badge'

/**
 * Shared by two statuses, so both land in one tab.
 */
const WITH_PLATFORM = { label: 'With Merovant', tone: 'brand', tab: 'pending_platform' } as const

const APPLICATION_STATUSES: Record<string, { label: string; tone?: Tone; tab?: string }> = {
  agency_review: { label: 'Needs your review', tone: 'warning', tab: 'agency_review' },
  pending_platform: WITH_PLATFORM,
  pending: WITH_PLATFORM,
  approved: { label: 'Approved', tone: 'success', tab: 'approved' },
  rejected: { label: 'Declined', tone: 'danger', tab: 'rejected' },
  withdrawn: { label: 'Withdrawn' },
}

/** How a status is shown, and the tab that lists it besides "All". */
export const applicationStatus = (status: string) => APPLICATION_STATUSES[status] ?? { label: status }
