/*
 * Refreshes once a day the rates of currencies that stores convert automatically. It collects the
 * distinct default currencies of those stores, then asks for the market rates once per base and
 * updates the stores sharing it in one statement, so requests grow with the bases, not with the
 * stores.
 */
import { defineSchedule } from '../jobs/schedule.ts'
import { marketRates } from './market-rates.ts'

/** Tills charge in other currencies at these rates, and nobody may open the currencies' page for months. */
export const refreshRates = defineSchedule({
  name: 'currencies.refresh-rates',
  every: 'day',
  run: async ({ backend }) => {
    const bases = await backend.database.query<{ code: string }>(
      `select distinct upper(base.currency_code) as code
       from store_currencies c join store_currencies base on base.store_id = c.store_id and base.is_default
       where c.is_auto_conversion and not c.is_default`,
    )
    for (const { code } of bases) {
      const rates = await marketRates(backend, code)
      // Rates that aren't positive numbers are dropped before the join, so a currency quoted at 0
      // or missing keeps its old rate, and an empty answer changes nothing.
      await backend.database.query(
        `update store_currencies c set exchange_rate = rate, auto_conversion_rate = rate, updated_at = now()
         from jsonb_to_recordset($2::text::jsonb) market (code text, rate numeric), store_currencies base
         where base.store_id = c.store_id and base.is_default and upper(base.currency_code) = $1
           and upper(c.currency_code) = market.code and c.is_auto_conversion and not c.is_default`,
        [
          code,
          JSON.stringify(
            Object.entries(rates).flatMap(([code, rate]) => (Number(rate) > 0 ? { code, rate } : [])),
          ),
        ],
      )
    }
  },
})
