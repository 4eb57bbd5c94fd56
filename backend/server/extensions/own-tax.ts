/*
 * Asks the store's chosen tax provider for a quote on a cart and stores an acceptable one with the
 * cart it was for. Null comes back when no provider is chosen, when it is noted as silent, or when
 * its answer can't be used.
 */
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { isSilent, noteSilence } from '../providers/silent-services.ts'
import { selectedExtension } from './providers.ts'
import { runExtension } from './run-extension.ts'

interface Cart {
  lines: { amount: number; item_code: string }[]
}

/**
 * A malformed breakdown, or one of more than 20 entries, becomes an empty list and the quote still
 * counts. A missing or negative tax_amount voids the quote.
 */
const quoteSchema = z.object({
  tax_amount: z.number().min(0),
  breakdown: z
    .array(
      z.object({
        jurisdiction: z.string().optional(),
        name: z.string(),
        rate: z.number().optional(),
        tax: z.number(),
      }),
    )
    .max(20)
    .catch([]),
})

/** The quote of the store's own tax provider, stored to verify the sale against. Null leaves it to the built-in one. */
export async function quoteOwnTax(backend: Backend, storeId: string, cart: Cart, timeoutMs: number) {
  const extension = await selectedExtension(backend, storeId, 'TaxProvider')
  if (!extension || isSilent(extension.id)) return null
  const { status, output } = await runExtension(
    backend,
    extension,
    { type: 'tax.quote', data: cart },
    { timeoutMs },
  )
  // Just a timeout is noted, as it has already cost the checkout its wait. A run that fails in
  // another way leaves no usable output and ends in null below.
  if (status === 'timeout') noteSilence(extension.id)
  const quote = quoteSchema.safeParse(output).data
  const subtotal = cart.lines.reduce((sum, { amount }) => sum + amount, 0)
  // Tax may equal the subtotal but not exceed it: on lines worth 40, a tax of 40 passes and 40.01
  // gives null.
  if (!quote || quote.tax_amount > subtotal) return null
  const tax = Math.round(quote.tax_amount * 100) / 100
  // The digest covers the extension and the cart's text, so the same cart with the same tax renews
  // quoted_at and adds no row.
  await backend.database.query(
    `insert into app.tax_quotes (store_id, extension_id, document, digest, tax_amount, item_codes, subtotal, quoted_at)
     select $1::uuid, $2::uuid, $3::text::jsonb, md5($2::uuid || $3::text), $4::numeric, array_agg(item_code), sum(amount), app.now()
     from jsonb_to_recordset($3::text::jsonb -> 'lines') l (item_code text, amount numeric)
     on conflict (store_id, tax_amount, digest) do update set quoted_at = excluded.quoted_at`,
    [storeId, extension.id, JSON.stringify(cart), tax],
  )
  return { tax_source: 'extension', tax_amount: tax, breakdown: quote.breakdown }
}
