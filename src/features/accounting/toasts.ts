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
