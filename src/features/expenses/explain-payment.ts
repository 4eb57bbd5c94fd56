import { AlreadyPaidError } from '@/services/expenses/expense-service'

/** For `errorToast`: a title for failures of any other kind than a second payment. */
export const explainPayment = (title: string) => (error: Error) =>
  error instanceof AlreadyPaidError
    ? { title: 'This expense is already marked as paid', description: error.message }
    : title

/** An expense that is marked as paid counts on the day of that, whatever its date. */
export const PAID_ON_ANOTHER_DAY =
  'If you paid it on another day, delete it and add it again as “Paid”, dated that day.'
