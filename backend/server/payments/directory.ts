/*
 * Maps each payment provider's id to the object that handles its accounts; the mapped type makes
 * the compiler demand page opening from link methods only.
 */
import type { LinkMethod, PaymentProvider } from '../../../src/services/payments/payment-methods.ts'
import type { PaymentAccount, PaymentPages } from './payment-account.ts'
import { paypal } from './paypal.ts'
import { paystack } from './paystack.ts'
import { mpesa } from './pushes.ts'
import { stripe } from './stripe.ts'

/** The payment providers that stores can have accounts with. */
export const PAYMENT_ACCOUNTS: {
  [Id in PaymentProvider]: Id extends LinkMethod ? PaymentPages : PaymentAccount
} = { paystack, stripe, paypal, mpesa }
