/*
 * Supplies the subject and status badge shared by the ticket views, with fallbacks for an empty
 * subject and a null status.
 */
import { SUPPORT_REQUEST_STATUS_CLASSES } from '@/shared/support-requests'
import { StatusBadge } from '@/ui/badge'
import type { AgencySupportTicket } from './support-service'

export const ticketSubject = ({ subject }: AgencySupportTicket) => subject || 'Support request'

export const ticketStatusBadge = ({ status }: AgencySupportTicket) => (
  <StatusBadge tone={SUPPORT_REQUEST_STATUS_CLASSES[status ?? '']}>{status ?? 'Open'}</StatusBadge>
)
