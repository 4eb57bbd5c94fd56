import { hideSecrets } from '../outbound/hide-secrets.ts'
import { ProviderError } from './provider-error.ts'

const LONGEST_REASON = 300
/** Where providers put the text of an error, the most telling first. */
const REASON_FIELDS = [
  'error_user_msg',
  'error_user_title',
  'details',
  'fieldViolations',
  'message',
  'errorMessage',
  'error_description',
  'detail',
  'Detail',
  'Message',
  'error',
  'errors',
  'Error',
  'Fault',
  'fault',
  'description',
  'issue',
]
/** An error in a list of details, in an error of a streamed list. */
const DEEPEST = 6

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function reasonIn(answer: unknown, depth = 0): string | undefined {
  if (typeof answer === 'string') return answer || undefined
  if (typeof answer !== 'object' || answer === null || depth > DEEPEST) return undefined
  const fields: Record<string, unknown> = { ...answer }
  // A text with details is for developers; a list holds what was wrong, under a message that says little.
  if (!Array.isArray(fields.details)) delete fields.details
  for (const place of Array.isArray(answer) ? answer : REASON_FIELDS.map((name) => fields[name])) {
    const reason = reasonIn(place, depth + 1)
    if (reason) return reason
  }
  return undefined
}

/** Providers repeat a wrong key in their errors, as it is or escaped. */
const asRepeated = (secret: string) => [secret, encodeURIComponent(secret), secret.replaceAll('/', '\\/')]

/** In seconds; the header holds either those or a date. */
export function retryAfterOf(response: Response): number | undefined {
  const header = response.headers.get('retry-after')
  if (!header) return undefined
  const seconds = Number.isNaN(Number(header)) ? (Date.parse(header) - Date.now()) / 1000 : Number(header)
  return Number.isFinite(seconds) ? Math.max(0, Math.ceil(seconds)) : undefined
}

/** Passes a successful response on, and throws any other in the provider's own words. */
export async function requireSuccess(label: string, response: Response, secrets: string[] = []) {
  if (response.ok) return response
  const { status } = response
  const answer = parse(hideSecrets(await response.text(), secrets.flatMap(asRepeated), '[hidden]'))
  if (status === 429) {
    const message = `${label} is busy. Please try again in a moment.`
    throw new ProviderError('provider_busy', message, status, retryAfterOf(response), answer)
  }
  const reason = reasonIn(answer)?.slice(0, LONGEST_REASON)
  const message =
    status >= 500 && !reason
      ? `${label} is not working at the moment (status ${status}). Please try again later.`
      : `${label} refused: ${reason ?? `status ${status}`}`
  throw new ProviderError('provider_refused', message, status, undefined, answer)
}

/** The JSON of a successful response; null where it has no body. */
export async function jsonOf<Answer>(label: string, response: Response): Promise<Answer> {
  const answer = parse((await response.text()) || 'null')
  if (answer === undefined) {
    // Half an answer, or a gateway's page: the provider may have done what it was asked, or never have heard of it.
    throw new ProviderError(
      'provider_unreachable',
      `${label} sent an answer that can't be read.`,
      response.status,
    )
  }
  return answer as Answer
}
