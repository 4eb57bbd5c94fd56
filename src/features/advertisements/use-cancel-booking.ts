/*
 * Wraps the cancelling of an unpaid booking as a mutation that refreshes both ads and
 * availability, and explains the outcomes a user would not expect.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { cancelUnpaidBooking } from './ads-service'

/** Frees the place that an unpaid booking holds. */
export const useCancelBooking = () =>
  useStoreMutation({
    mutationFn: cancelUnpaidBooking,
    invalidates: [['ads'], ['ad-availability']],
    // The request can succeed without cancelling anything, so the returned status decides:
    // 'cancelled' yields false instead of a message, any other status tells the user that the
    // booking stands.
    successToast: ({ status }) =>
      status !== 'cancelled' && {
        title: 'Your card had already been accepted',
        description: 'The booking stands. You can follow it under Performance.',
      },
    errorToast: {
      title: 'Your unpaid booking still holds its place',
      description: 'It lapses within 15 minutes, and can then be made again.',
    },
  })
