import { type ToastVariant, toast } from '@/ui/toast'

function notifier(isPassing?: boolean) {
  const notify = (variant: ToastVariant, title: string, description?: string) =>
    toast({ variant, title, description, isPassing })
  return {
    notify,
    notifyError: (title: string, description?: string) => notify('destructive', title, description),
    notifySuccess: (title: string, description?: string) => notify('success', title, description),
    notifyWarning: (title: string, description?: string) => notify('warning', title, description),
    notifyInfo: (title: string, description?: string) => notify('info', title, description),
  }
}

const NOTIFY = notifier()
const NOTIFY_IN_PASSING = notifier(true)

/** The functions have stable identities, so they are safe as effect dependencies. */
export function useNotify() {
  return NOTIFY
}

/** For what is of no interest once the page itself says something newer. */
export function usePassingNotices() {
  return NOTIFY_IN_PASSING
}
