import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { isSame, signatureOf } from '../payments/signature.ts'
import { readSecret } from '../vault.ts'

const SKEW_SECONDS = 300

/** Checks `X-Signature`, the hex HMAC-SHA256 of `X-Timestamp` (Unix seconds), a dot and the body, if the store has a signing secret. */
export async function verifySignature(
  backend: Backend,
  storeId: string,
  { headers }: Request,
  body: string,
): Promise<void> {
  const [apiKey] = await backend.database.query<{ id: string | null }>(
    'select app.signing_secret_of($1) as id',
    [storeId],
  )
  if (!apiKey?.id) return
  const secret = await readSecret(backend, apiKey.id)
  const timestamp = headers.get('x-timestamp')
  const isRecent = Math.abs(Date.now() / 1000 - Number(timestamp)) <= SKEW_SECONDS
  if (secret && isRecent && isSame(headers.get('x-signature'), signatureOf(`${timestamp}.${body}`, secret)))
    return
  throw new HttpError('invalid_signature', 'X-Timestamp or X-Signature is missing, wrong or too old.', 401)
}
