/*
 * Answers as one Klaviyo account, for both its OAuth tokens and its API key. A request passes
 * checks for credentials, media type, scope and content in that order, and the first that fails
 * decides the refusal. Tests change `forbidden` or call `loseNextAnswer` to provoke failures, and
 * read what was posted through `accepted` or `bodiesOf`.
 */
import { isValidPhoneNumber } from 'libphonenumber-js'
import { tokenIssuer } from './oauth.ts'
import { openStandIn } from './stand-in.ts'

export const KLAVIYO_HOSTS = ['klaviyo', 'klaviyo_consent'] as const
export const KLAVIYO_KEY = 'pk_SECRET-0123456789'

const refusal = (status: number, detail: string) =>
  Response.json({ errors: [{ status, detail }] }, { status })

/**
 * Fixed answers by resource, whatever the method. A resource that isn't listed gets an empty 202.
 */
const ANSWERS: Record<string, object> = {
  accounts: {
    data: [
      {
        type: 'account',
        id: 'ACCT1',
        attributes: { contact_information: { default_sender_email: 'news@shop.test' } },
      },
    ],
  },
  lists: { data: [{ type: 'list', id: 'L1', attributes: { name: 'Newsletter' } }], links: {} },
  profiles: { data: [] },
  templates: { data: { type: 'template', id: 'T1' } },
  campaigns: {
    data: { type: 'campaign', id: 'C1', relationships: { 'campaign-messages': { data: [{ id: 'M1' }] } } },
  },
}

/**
 * One account. It refuses the resources in `forbidden`, and any body with an address at "bounce.test" or a phone number that
 * can't be one.
 */
export async function openKlaviyo() {
  const tokens = tokenIssuer()
  const forbidden = new Set<string>()
  const lostAnswers = new Set<string>()
  const acceptedRecords: { resource: string; json: unknown }[] = []
  const standIn = await openStandIn({
    'POST /oauth/token': tokens.grant,
    'POST /oauth/revoke': () => ({}),
    'ALL /api/:resource': (request, { resource = '' }) => {
      const { method, headers, text, json } = request
      // Either proof is enough: a token that the issuer accepts, or the fixed key.
      if (!tokens.accepts(request) && headers.authorization !== `Klaviyo-API-Key ${KLAVIYO_KEY}`) {
        return refusal(401, `Incorrect authentication credentials: ${headers.authorization}`)
      }
      if (text && headers['content-type'] !== 'application/vnd.api+json')
        return refusal(415, 'Unsupported media type.')
      if (forbidden.has(resource)) return refusal(403, 'A required scope is missing.')
      if (text === '{}' || text.includes('@bounce.test')) return refusal(400, 'Invalid input.')
      const phones = [...text.matchAll(/"phone_number":"([^"]*)"/g)]
      // Numbers need their country code, as no default country is given: `"phone_number":"123"` is
      // refused. A body without numbers passes.
      if (!phones.every(([, phone = '']) => isValidPhoneNumber(phone)))
        return refusal(400, 'Invalid phone number format.')
      // Recorded only after all the checks, so refused bodies never show up in `accepted`. It also
      // comes before the lost answer below, since that request did take effect.
      if (method === 'POST') acceptedRecords.push({ resource, json })
      // `delete` is true only if the resource was in the set, so one call of `loseNextAnswer`
      // costs one answer.
      if (lostAnswers.delete(resource)) return new Response(null, { status: 504 })
      return ANSWERS[resource] ?? new Response(null, { status: 202 })
    },
  })
  const bodiesOf = (resource: string) =>
    acceptedRecords.filter((one) => one.resource === resource).map((one) => one.json)
  return {
    ...standIn,
    tokens,
    forbidden,
    accepted: acceptedRecords,
    bodiesOf,
    /** It does what the next request asks of this resource, but doesn't say so. */
    loseNextAnswer: (resource: string) => void lostAnswers.add(resource),
  }
}
