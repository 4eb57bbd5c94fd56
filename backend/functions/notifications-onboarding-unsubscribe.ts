/*
 * Ends onboarding mails for the holder of a link's token, and answers 404 if `unsubscribe` doesn't
 * accept it.
 */
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { asText } from '../server/json.ts'
import { unsubscribe } from '../server/mail/unsubscribe.ts'

export const byLink = true

const endOnboardingMails: EdgeFunction = async ({ backend, body }) => {
  // `again` counts only as the text 'true'.
  if (!(await unsubscribe(backend, asText(body.token), 'onboarding', body.again === 'true')))
    throw new HttpError('invalid_token', 'This link is not valid.', 404)
  return { success: true }
}

export default endOnboardingMails
