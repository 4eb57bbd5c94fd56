import { createECDH, hkdfSync } from 'node:crypto'
import type { Keys } from '../keys.ts'

/** The web push key pair, derived from the secret of the first start so that there is no second file to back up. */
export function vapidKeys({ secret }: Keys): { publicKey: string; privateKey: string } {
  const privateKey = Buffer.from(hkdfSync('sha256', secret, '', 'web push', 32))
  const curve = createECDH('prime256v1')
  curve.setPrivateKey(privateKey)
  return { publicKey: curve.getPublicKey('base64url'), privateKey: privateKey.toString('base64url') }
}
