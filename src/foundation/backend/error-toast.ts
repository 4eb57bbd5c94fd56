import {
  explainBackendError,
  getErrorMessage,
  missingRecordReason,
} from '@/foundation/backend/backend-errors'
import { type ToastRequest, toast, toastError } from '@/ui/toast'

/** A string is the title above the error's own message; an object is shown as it stands; `false` shows nothing. */
export type ErrorToast = string | ToastRequest | false

const handled = new WeakSet<object>()

const INVITATION = /\.? Please try again\.?$/

/** Where trying again can't help, the reason stands in place of the invitation to do so. */
function withReason(error: unknown, { title, description, ...request }: ToastRequest): ToastRequest {
  const reason = missingRecordReason(error)
  const isOwn = description && description !== reason && !INVITATION.test(description)
  if (!reason || isOwn) return { title, description, ...request }
  const text = description ? description.replace(INVITATION, `. ${reason}`) : reason
  return { ...request, title: title.replace(INVITATION, ''), description: text }
}

/** Without a message of the caller's, the error is explained in general terms. */
export function showErrorToast(error: unknown, message?: ErrorToast): void {
  if (typeof error === 'object' && error !== null) handled.add(error)
  if (message === undefined) {
    const { title, description } = explainBackendError(error)
    toastError(title, description)
  } else if (message) {
    const request =
      typeof message === 'string'
        ? { title: message, description: getErrorMessage(error, 'Please try again.') }
        : message
    toast({ variant: 'destructive', ...withReason(error, request) })
  }
}

/** Whether the error has been through `showErrorToast`, so that it isn't reported twice, or is a `calledOff`. */
export const isErrorHandled = (error: unknown) =>
  typeof error === 'object' && error !== null && handled.has(error)

/** Stops a write that the person has just called off, which is no failure to report. */
export function calledOff(reason: string): Error {
  const error = new Error(reason)
  handled.add(error)
  return error
}

/** For `errorToast`: the backend's explanation, under this title unless it is about permissions. */
export const explainedAs = (fallbackTitle: string) => (error: Error) => {
  const { title, description } = explainBackendError(error, fallbackTitle)
  return { title, description }
}
