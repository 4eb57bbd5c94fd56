import { PAYMENT_CREDENTIAL_NAMES } from '../../src/services/payments/payment-methods.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'
import { storeSecret } from '../server/vault.ts'

/** Stores a payment provider's credential. It can't be read back. */
const encryptCredential: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'manage_settings', 'manage_payment_providers')
  const { secretValue, secretName } = call.body
  if (typeof secretValue !== 'string' || !secretValue.trim()) {
    throw new HttpError('invalid_request', 'The credential is empty.')
  }
  if (
    typeof secretName !== 'string' ||
    !PAYMENT_CREDENTIAL_NAMES.some((name) => secretName === `${name}_${store.id}`)
  ) {
    throw new HttpError('invalid_request', 'This is no name of a payment credential of this store.')
  }
  return { vaultRefId: await storeSecret(call.backend, secretName, secretValue.trim()) }
}

export default encryptCredential
