/*
 * Serves a shop's checkout through one endpoint with three actions: pricing a cart, placing it,
 * and confirming the payment by its reference. The body is parsed first, because the parsed action
 * picks both the rate limit and the checkout function that gets the request. Placing and
 * confirming both require a `key`, while a quote can go without one.
 */
import * as z from 'zod'
import { isEmailAddress } from '../../src/foundation/text/email.ts'
import { isPhoneNumber } from '../../src/foundation/text/phone.ts'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, parseBody } from '../server/edge-function.ts'
import { confirmCheckout, placeCheckout, quoteCheckout } from '../server/storefront/checkout.ts'

/**
 * Trimming runs before the length checks, so three spaces become an empty string: `text.min(1)`
 * rejects that for the name, while plain `text` accepts it.
 */
const text = z.string().trim().max(200)

// Strict throughout: a request that names a price or a status is rejected, not partly trusted.
const cart = z.strictObject({
  items: z
    .array(z.strictObject({ variant_id: z.guid(), quantity: z.int().min(1).max(10_000) }))
    .min(1, 'Cart is empty')
    .max(100, 'One order can hold 100 different items at most.'),
  fulfillment_method: z.enum(['delivery', 'pickup']),
  delivery_location: z
    .strictObject({
      latitude: z.number().min(-90).max(90),
      longitude: z.number().min(-180).max(180),
      source: z.enum(['gps', 'manual', 'city']),
      city: text.optional(),
    })
    .nullable(),
  scheduled_for: z.iso.datetime({ local: true, precision: -1 }).optional(),
})

/**
 * Pickup orders may send an empty address and city, but the fields must still be present. The
 * refinement follows `extend` because it compares the method with the contact, which the cart
 * alone lacks.
 */
const order = cart
  .extend({
    gclid: text.optional(),
    payment_method: z.enum(['mpesa', 'card']),
    contact: z.strictObject({
      fullName: text.min(1),
      email: text.refine(isEmailAddress, 'Please enter a valid email address.'),
      phone: text.refine(isPhoneNumber, 'Please enter a valid phone number.'),
      address: text,
      city: text,
      postalCode: text,
      country: text,
    }),
  })
  .refine(
    ({ fulfillment_method: method, contact }) => method === 'pickup' || (contact.address && contact.city),
    {
      path: ['contact', 'address'],
      message: 'Please enter the address and city to deliver to.',
    },
  )

const schema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('quote'), key: z.guid().optional(), request: cart }),
  z.strictObject({
    action: z.literal('place'),
    key: z.guid(),
    is_told: z.boolean().optional(),
    request: order,
  }),
  z.strictObject({ action: z.literal('confirm'), key: z.guid(), reference: text }),
])

/** Calls in ten minutes from one network address, which a mobile carrier's customers share. */
const ALLOWED = { quote: 600, place: 60, confirm: 120 }

/** Open to guests. The key, which only the shopper's browser knows, is what ties a payment to its orders. */
const storefrontCheckout: EdgeFunction = async (call) => {
  const { backend, caller } = call
  const body = parseBody(call, schema)
  // The action is part of the counter's name, so 600 quotes leave the sender's 60 placements
  // untouched.
  await limit(backend, `checkout ${body.action} ${call.sender}`, ALLOWED[body.action])
  if (body.action === 'quote') return quoteCheckout(backend, body.request, caller.userId, body.key)
  if (body.action === 'place')
    return placeCheckout(backend, body.key, body.request, caller.userId, call.sender, body.is_told)
  return confirmCheckout(backend, body.key, body.reference)
}

export default storefrontCheckout
