/*
 * Mails a signed-in person a one-time code to confirm a sensitive change. `sendStepUp` takes the
 * scope from the requested action and turns it into the code's purpose and the letter's wording;
 * `mailOwnCode` then limits, makes and sends the code. Codes are kept by user id and purpose, so
 * one made for one change doesn't count for another.
 */
import { type EdgeCall, HttpError, requireUserId } from '../edge-function.ts'
import { asText } from '../json.ts'
import { renderMail } from '../mail/mail-template.ts'
import { siteOf } from '../sites.ts'
import { accountById } from './accounts.ts'
import { makeCode, refuseGuessedOut } from './codes.ts'
import { limit } from './limits.ts'

/** Mails the signed-in person a code; whatever address the request carries, it goes to the account's own. */
export async function mailOwnCode(
  call: EdgeCall,
  purpose: string,
  letter: { subject: string; text: string },
): Promise<void> {
  const { backend, request } = call
  const id = requireUserId(call)
  const account = await accountById(backend.database, id)
  if (!account) throw new HttpError('no_address', 'No email address is on file for this account.')
  // One counter for all purposes: asking for different changes doesn't get around the 10 mails in
  // 20 minutes.
  await limit(backend, `own code:${id}`, 10, 20)
  await refuseGuessedOut(backend.database, purpose, id)
  const { code } = await makeCode(backend.database, purpose, id)
  const { name } = await siteOf(backend, request.headers.get('origin'))
  // Awaited, unlike the sign-in mails, so the person learns when sending fails.
  await backend.sendMail(
    renderMail({
      to: account.email,
      from: name,
      subject: letter.subject,
      text: [letter.text],
      code,
      note: 'The code works once, within 10 minutes. If this was not you, change your password.',
    }),
  )
}

/** What a code allows, after "Enter this code to". */
const CHANGES: Record<string, string> = {
  agency_go_live: 'take the agency live',
  agency_integrations: 'change the integrations of the agency',
  agency_pricing: 'change the prices of the agency',
  merchant_ban: 'ban a merchant',
  throttle_enforce: 'enforce the request limits',
}

/** Handles the action `send_<scope>`: the code that app.confirm requires before a sensitive change. */
export async function sendStepUp(call: EdgeCall): Promise<{ ok: true }> {
  // 'send_merchant_ban' gives 'merchant_ban', and with it the purpose 'step-up:merchant_ban'. A
  // bare 'send_' or one with capitals is refused.
  const scope = /^send_([a-z][a-z_]{0,60})$/.exec(asText(call.body.action))?.[1]
  if (!scope) throw new HttpError('unknown_action', 'There is no such action')
  // `CHANGES` supplies wording and isn't a list of what is allowed: a scope without an entry still
  // gets its code, with the general text.
  await mailOwnCode(call, `step-up:${scope}`, {
    subject: 'Confirm a change',
    text: `Enter this code to ${CHANGES[scope] ?? 'confirm the change that you are making'}.`,
  })
  return { ok: true }
}
