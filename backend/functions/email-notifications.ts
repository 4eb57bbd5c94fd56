import * as z from 'zod'
import {
  type EdgeFunction,
  HttpError,
  parseBody,
  requireUserId,
  storeForAction,
} from '../server/edge-function.ts'
import { findEmailNotification } from '../server/mail/email-notification.ts'

const sendEmailNotification: EdgeFunction = async (call) => {
  requireUserId(call)
  const { type } = parseBody(call, z.object({ type: z.string() }))
  const notification = await findEmailNotification(type)
  if (!notification) throw new HttpError('invalid_request', 'There is no such type of email.')
  return notification.send(call, await storeForAction(call, call.body.storeId, notification))
}

export const takesFiles = true
export default sendEmailNotification
