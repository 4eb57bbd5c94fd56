import type { PaystackPaths } from '@alexasomba/paystack-node'

// Types generated from Paystack's OpenAPI description. The package's client is not used.

type Json<Message> = Message extends { content: { 'application/json': infer Body } } ? Body : never
type Initialize = PaystackPaths['/transaction/initialize']['post']
type Verify = PaystackPaths['/transaction/verify/{reference}']['get']

export type InitializeRequest = Json<Initialize['requestBody']>
export type InitializeResponse = Json<Initialize['responses'][200]>
export type VerifiedTransaction = Json<Verify['responses'][200]>['data']
