import { createHmac, timingSafeEqual } from 'node:crypto'

export const signatureOf = (text: string, secret: string, algorithm: 'sha256' | 'sha512' = 'sha256') =>
  createHmac(algorithm, secret).update(text).digest('hex')

/** Compares without telling by its time how much was right. */
export function isSame(given: string | null | undefined, expected: string): boolean {
  const [one, other] = [Buffer.from(given ?? ''), Buffer.from(expected)]
  return one.length === other.length && timingSafeEqual(one, other)
}
