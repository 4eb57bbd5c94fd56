/*
 * Works out the tax of a cart while the customer waits, and stores the answer so that the sale can
 * be compared with it. The store's own provider is asked first; failing that, the cart becomes an
 * Avalara order document, with its address resolved beforehand if the store wants that. Where
 * Avalara is off, silent or fails, the caller gets `MANUAL_TAX` instead of an error. A silence
 * noted by one call is respected by the next ones for the same store.
 */
import type { AddressResolutionModel } from 'avatax/lib/models/AddressResolutionModel.js'
import type { TransactionModel } from 'avatax/lib/models/TransactionModel.js'
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { quoteOwnTax } from '../extensions/own-tax.ts'
import { logFailure } from '../log.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { isSilent, noteSilence } from '../providers/silent-services.ts'
import { avalaraAccountOf } from './account.ts'
import { MANUAL_TAX, type TaxDocument, taxAnswerOf } from './tax-document.ts'

/** A customer is waiting at the till. */
const TIMEOUT_MS = 4000

/**
 * Null becomes undefined, which `JSON.stringify` leaves out of the document.
 */
const text = z
  .string()
  .max(500)
  .nullish()
  .transform((value) => value ?? undefined)

/**
 * Also applied to the address that Avalara resolves, where it strips the fields that are not
 * listed here.
 */
const addressSchema = z.object({ line1: text, city: text, region: text, postalCode: text, country: text })

export const quoteSchema = z.object({
  currency: text,
  customer_code: text,
  ship_to: addressSchema,
  lines: z
    .array(
      z.object({
        quantity: z.number(),
        amount: z.number(),
        item_code: z.string().max(50),
        category_name: text,
        description: text,
      }),
    )
    .min(1)
    .max(1000),
})

interface StoreFacts {
  currency: string | null
  today: string
  tax_included: boolean
  default_country: string | null
  codes: [category: string, code: string][]
}

// The store's own category codes come last, and so replace the platform's.
const STORE_FACTS = `
select s.currency, (now() at time zone app.store_time_zone(s.id))::date::text as today,
  exists (select from tax_settings where store_id = s.id and prices_include_tax) as tax_included,
  (select default_country from tax_settings where store_id = s.id) as default_country,
  (select coalesce(json_agg(json_build_array(category_name, avatax_code) order by store_id nulls first), '[]')
   from avalara_tax_code_map where store_id = s.id or store_id is null) as codes
from stores s where s.id = $1`

/** Asks the store's own provider, else Avalara, for a cart's tax and remembers the quote, against which the sale is held. */
export async function quoteTax(backend: Backend, storeId: string, cart: z.output<typeof quoteSchema>) {
  const ownQuote = await quoteOwnTax(backend, storeId, cart, TIMEOUT_MS)
  if (ownQuote) return ownQuote
  const account = await avalaraAccountOf(backend, storeId)
  const [store] = await backend.database.query<StoreFacts>(STORE_FACTS, [storeId])
  const service = `avalara ${storeId}`
  // Checked before any request, so a store whose Avalara was just found unreachable doesn't make
  // each customer wait for the timeout.
  if (!account?.isEnabled || !store || isSilent(service)) return MANUAL_TAX
  // Only an unreachable provider counts as silence; a refusal of one cart says nothing about the
  // next. It returns nothing, so a `catch` that uses it yields undefined.
  const noteFailure = (error: unknown) => {
    if (error instanceof ProviderError && error.code === 'provider_unreachable') noteSilence(service)
  }
  const timeoutMs = Math.min(TIMEOUT_MS, backend.settings.outboundTimeoutMs)
  // An empty country falls back too, hence `||` and not `??`.
  const shipTo = { ...cart.ship_to, country: cart.ship_to.country || store.default_country || undefined }

  // An address that can't be validated may still be good enough to tax.
  const resolvedAddress = account.validatesAddresses
    ? await account.post<AddressResolutionModel>('addresses/resolve', shipTo, timeoutMs).catch(noteFailure)
    : null
  // The address request may have noted the silence a moment ago. Asking for the quote as well
  // would cost the customer a second timeout.
  if (isSilent(service)) return MANUAL_TAX
  const codes = new Map(store.codes)
  // `SalesOrder` is a quote that Avalara does not keep as a transaction. `recordSale` later takes
  // this stored document and overrides its type, code and tax, so what is set here also shapes the
  // invoice.
  const document: TaxDocument = {
    type: 'SalesOrder',
    companyCode: account.companyCode,
    date: store.today,
    customerCode: cart.customer_code ?? 'MV-WALKIN',
    currencyCode: cart.currency ?? store.currency ?? undefined,
    addresses: {
      singleLocation: addressSchema.safeParse(resolvedAddress?.validatedAddresses?.[0]).data ?? shipTo,
    },
    lines: cart.lines.map((line, index) => ({
      number: String(index + 1),
      quantity: line.quantity,
      amount: line.amount,
      itemCode: line.item_code,
      description: line.description,
      taxCode: codes.get(line.category_name ?? '') ?? account.defaultTaxCode,
      taxIncluded: store.tax_included,
      discounted: true,
    })),
  }
  // Provider errors end as undefined and lead to manual tax below. Other errors are thrown on, as
  // they don't come from the provider.
  const quote = await account
    .post<TransactionModel>('transactions/create', document, timeoutMs)
    .catch((error) => {
      if (!(error instanceof ProviderError)) throw error
      noteFailure(error)
      logFailure('avalara quote', error)
    })
  // Tests the type and not the truth of the value, because a total of 0 is a valid quote.
  if (typeof quote?.totalTax !== 'number') return MANUAL_TAX

  // Taxes are summed by item code, so two lines of one item with 1.00 and 0.50 give 1.50. They are
  // stored only if all items add up to the quoted total; otherwise `item_taxes` is null. The
  // digest covers the whole document, so the same cart with the same tax on the same day renews
  // its row, while any change adds another.
  await backend.database.query(
    `with lines as (
       select * from jsonb_to_recordset($2::text::jsonb -> 'lines') l (number text, "itemCode" text, amount numeric)
     ), taxes as (
       select "itemCode" as code, sum(t.tax) as tax from lines
       join jsonb_to_recordset($4::text::jsonb) t ("lineNumber" text, tax numeric) on t."lineNumber" = number group by 1
     )
     insert into app.tax_quotes (store_id, document, digest, tax_amount, item_codes, subtotal, item_taxes, quoted_at)
     select $1::uuid, $2::text::jsonb, md5($2::text), $3::numeric, array_agg("itemCode"), sum(amount),
       (select jsonb_object_agg(code, tax) from taxes having sum(tax) = $3::numeric), app.now()
     from lines
     on conflict (store_id, tax_amount, digest) do update set quoted_at = excluded.quoted_at, item_taxes = excluded.item_taxes`,
    [storeId, JSON.stringify(document), quote.totalTax, JSON.stringify(quote.lines ?? [])],
  )
  return taxAnswerOf(quote)
}
