/*
 * Switches a support ticket between answered and not answered with a single button. The ticket's
 * status decides the label, the look and the value sent, and the caller's query key is invalidated
 * so that the new status can come back through props.
 */
import type { QueryKey } from '@tanstack/react-query'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Button } from '@/ui/button'

interface AnsweredButtonProps {
  ticket: { frappe_ticket_id: string; status: string | null }
  action: 'answered_agency' | 'answered_operator'
  invalidates: QueryKey
}

/** Support requests are answered by email, so whoever sent the answer notes it here. */
export function AnsweredButton({ ticket, action, invalidates }: AnsweredButtonProps) {
  // Any status but exactly "Open", null included, counts as answered, so a click then sends
  // `is_answered: false`.
  const isOpen = ticket.status === 'Open'
  const note = useAppMutation({
    mutationFn: () =>
      invokeEdgeFunction('manage-support-tickets', {
        action,
        ticket_id: ticket.frappe_ticket_id,
        is_answered: isOpen,
      }),
    invalidates: [invalidates],
    errorToast: 'Could not save this',
  })
  return (
    <Button
      data-deliberate={isOpen}
      size="sm"
      variant={isOpen ? 'secondary' : 'ghost'}
      busy={note.isPending}
      onClick={() => note.mutate()}
    >
      {isOpen ? 'Mark as answered' : 'Not answered yet'}
    </Button>
  )
}
