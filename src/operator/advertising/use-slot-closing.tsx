/*
 * Provides the question that stands before closing a slot. It loads the slot's bookings, keeps
 * those in a paid status, and asks for confirmation if there are any. The slot is not changed
 * here: callers wait for true and then send the change themselves, and they must render the
 * returned dialog.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { formatCount } from '@/foundation/text/plural'
import { type AdSlot, formatWindow } from '@/services/placements/ad-vocabulary'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { adBookingsQuery } from './advertising-service'

/**
 * Bookings in other statuses are neither listed nor counted, and do not cause a question.
 */
const PAID = ['active', 'bid_placed']

/** Asks before a slot is closed, and names the bookings that end with it. Answers whether to go on. */
export function useSlotClosing() {
  const queryClient = useQueryClient()
  const { confirm, dialog } = useConfirmDialog()
  const closing = useAppMutation({
    mutationFn: async (slot: Pick<AdSlot, 'id' | 'name'>): Promise<boolean> => {
      const all = await queryClient.fetchQuery(adBookingsQuery(slot.id, ''))
      // With one active, one bid_placed and one booking in another status, the question lists two.
      const bookings = all.filter(({ status }) => PAID.includes(status))
      // Nothing would end with the slot, so the caller may go on without a dialog.
      if (bookings.length === 0) return true
      return confirm({
        title: `Close “${slot.name}”?`,
        message: (
          <>
            {`This ends ${formatCount(bookings.length, 'booking')}. The merchants get back what they paid, and are told by email:`}
            <ul className="my-2 max-h-48 list-disc overflow-y-auto ps-5">
              {bookings.map(({ id, merchant, starts_at, ends_at, amount_paid, currency }) => (
                <li key={id}>
                  {`${merchant?.store_name}, ${formatWindow(starts_at, ends_at)}, ${formatAmount(amount_paid ?? 0, currency)}`}
                </li>
              ))}
            </ul>
          </>
        ),
        confirmLabel: 'Close and refund',
        tone: 'danger',
        undo: 'You can open it again, without these bookings.',
      })
    },
    errorToast: 'Update failed',
  })
  // The mutation is returned whole, so that callers can also read its pending state.
  return { closing, dialog }
}
