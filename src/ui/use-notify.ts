import { type ToastVariant, toast } from '@/ui/toast'

const notify = (variant: ToastVariant, title: string, description?: string) =>
  toast({ variant, title, description })

const NOTIFY = {
  notify,
  notifyError: (title: string, description?: string) => notify('destructive', title, description),
  notifySuccess: (title: string, description?: string) => notify('success', title, description),
  notifyWarning: (title: string, description?: string) => notify('warning', title, description),
  notifyInfo: (title: string, description?: string) => notify('info', title, description),
}

/** The functions have stable identities, so they are safe as effect dependencies. */
export function useNotify() {
  return NOTIFY
}
