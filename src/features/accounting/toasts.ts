import type { ToastRequest } from '@/ui/toast'

export const successToast = (description: string): ToastRequest => ({
  title: 'Success',
  description,
  variant: 'success',
})

export const failureToast = (description: string, title = 'Error'): ToastRequest => ({
  title,
  description,
  variant: 'destructive',
})

/** Closed books are named as the reason: the bookkeeper can open them again. */
export const bookingFailure =
  (description: string) =>
  ({ message }: Error): ToastRequest =>
    failureToast(message.startsWith('The books are closed') ? message : description)
