/*
 * Records one question and answer as if the owner had asked the assistant. The query computes the
 * store's sales over 30 days once and uses them for both the sentence and the chart, so the two
 * agree.
 */
import type { Demo } from '../demo-context.ts'

/** One past chat of the first store's owner, whose chart holds the store's real figures. */
export default async function fillAssistant({ backend, stores }: Demo): Promise<void> {
  // The number format adds separators, drops padding and rounds to whole units, so 1234567.4 reads
  // 1,234,567.
  await backend.database.query(
    `select app.record_exchange(s.id, s.owner_id, null, 'How are sales and online orders going this past month?',
       jsonb_build_object(
         'answer', format(E'In the last 30 days you took **%s %s**.\\n\\n- %s sales in the store\\n- %s paid online orders',
           s.currency, to_char((sales -> 'revenue')::numeric, 'FM999,999,999,990'), sales -> 'in_store_sales',
           sales -> 'online_orders'),
         'charts', jsonb_build_array(jsonb_build_object('id', 'revenue', 'kind', 'stackedBar', 'title', 'Revenue by day',
           'xKey', 'day', 'rows', sales -> 'rows', 'valueFormat', 'currency', 'currency', s.currency,
           'series', '[{"key": "in_store", "label": "In store"}, {"key": "online", "label": "Online"}]'::jsonb))),
       false)
     from stores s, app.assistant_sales(s.id, 30) sales where s.id = $1`,
    [stores.first],
  )
}

/**
 * The answer counts paid online orders, so these have to exist before it is written.
 */
export const after = ['online-orders']
