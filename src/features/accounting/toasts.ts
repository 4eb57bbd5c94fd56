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

/** What the books refuse because of other entries is said: the bookkeeper can change that. */
export const bookingFailure =
  (description: string) =>
  ({ message }: Error): ToastRequest =>
    failureToast(message.startsWith('The books ') ? message : description)
