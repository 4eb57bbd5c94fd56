import { settings } from '@/foundation/runtime/settings'
import type { ToastRequest } from '@/ui/toast'

export const NO_MAIL_SERVER =
  'No mail server is set up, so no email goes out. Whoever runs the program finds it in its outbox, to pass it on.'

/** What a page says once it has invited somebody: `mailed` only where mail can go out. */
export const invitationToast = (mailed: ToastRequest, createdTitle = 'Invitation created'): ToastRequest =>
  settings.mailSender ? mailed : { title: createdTitle, description: NO_MAIL_SERVER, variant: 'warning' }
