import { AlreadyPaidError } from '@/services/expenses/expense-service'

/** For `errorToast`: a title for failures of any other kind than a second payment. */
export const explainPayment = (title: string) => (error: Error) =>
  error instanceof AlreadyPaidError
    ? { title: 'This expense is already marked as paid', description: error.message }
    : title
