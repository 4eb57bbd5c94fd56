/*
 * Gives the model its figures and draws charts from them. The sales, product and customer tools go
 * through `readDataset`, which keeps the rows in `inquiry.datasets` and returns them together with
 * a generated name. `showChart` takes that name and draws the kept rows, so a read has to come
 * before it within the same question. `findRecords` stands apart: it looks up ids and names and
 * leaves no dataset behind.
 */
import * as z from 'zod'
import { HttpError } from '../edge-function.ts'
import { type Dataset, defineTool, type Figures, type Inquiry, queryAsCaller } from './tool.ts'

const MOST_CHARTS = 4

/**
 * These are loose fields and not a schema, so that tools can spread them beside their own. `days`
 * is filled in even when dates are given, which is why `spanOf` looks at the dates first.
 */
const period = {
  days: z
    .int()
    .min(1)
    .max(366)
    .default(30)
    .describe('The period in days, ending today. Ignored with first_day'),
  first_day: z.iso.date().optional().describe('For a period that is over: its first day'),
  last_day: z.iso.date().optional().describe('and its last day, included'),
}
const limit = z.int().min(1).max(50).default(10)
const search = z.string().trim().min(1).max(120).optional().describe('A part of the name')

/** The number of days, and the last one where that isn't today. */
function spanOf({
  days,
  first_day,
  last_day,
}: z.output<z.ZodObject<typeof period>>): [number, string | null] {
  // Null as the last day stands for a period that ends today.
  if (!first_day && !last_day) return [days, null]
  // Both days count, hence the 1: from the 1st to the 7th is 6 days apart and gives 7. Days
  // without a time are parsed as UTC, so a change to summer time can't leave a fraction.
  const span = (Date.parse(last_day ?? '') - Date.parse(first_day ?? '')) / 86_400_000 + 1
  // The lower bound also catches reversed dates: a last day just before the first gives 0. The
  // upper one lets a whole leap year through.
  if (span >= 1 && span <= 366) return [span, last_day ?? null]
  throw new HttpError('invalid_period', 'Give both first_day and last_day, at most a year apart.')
}

/** Runs one of the schema's sums and keeps its rows for `show_chart`. */
async function readDataset(
  inquiry: Inquiry,
  source: string,
  shape: Omit<Dataset, 'rows'>,
  call: string,
  ...values: unknown[]
) {
  // `call` becomes part of the SQL text, so it must be a constant from the code. Anything the
  // model chose belongs in `values`, which are bound from `$2` on.
  const [answerRow] = await queryAsCaller<{ found: { rows: Figures[] } }>(
    inquiry,
    `select ${call} as found`,
    ...values,
  )
  // The number counts all datasets of the question, whatever their source: sales read first is
  // `sales_1`, products read next are `products_2`. Reading the same source twice thus keeps both.
  const dataset = `${source}_${inquiry.datasets.size + 1}`
  inquiry.datasets.set(dataset, { ...shape, rows: answerRow?.found.rows ?? [] })
  inquiry.citations.push({ source })
  // The model gets everything the function found, including what stands beside the rows. The
  // dataset keeps the rows alone.
  return { dataset, ...answerRow?.found }
}

const readSales = defineTool({
  name: 'read_sales',
  description:
    'Revenue, in-store sales and paid online orders for each day of a period, with the totals and the revenue of the period before. Wholesale orders are not in it; the store finds them under Purchase Orders.',
  permissions: ['view_sales', 'view_reports', 'view_dashboard'],
  input: z.object(period),
  // `spanOf` returns its pair in the order of the SQL arguments: the days fill `$2` and the last
  // day `$3`. The columns declared here are the ones that `showChart` accepts.
  run: (input, inquiry) =>
    readDataset(
      inquiry,
      'sales',
      {
        xKey: 'day',
        columns: {
          revenue: { label: 'Revenue', isMoney: true },
          in_store: { label: 'In store', isMoney: true },
          online: { label: 'Online', isMoney: true },
          sales: { label: 'In-store sales' },
          orders: { label: 'Online orders' },
        },
      },
      'app.assistant_sales($1, $2, $3::text::date)',
      ...spanOf(input),
    ),
})

const readProducts = defineTool({
  name: 'read_products',
  description:
    'Products with their ids, price and stock, and what they sold in a period, less discounts, tax and returns. Wholesale orders are not in these figures. `not_selling` are those in stock that sold nothing in it, wholesale included.',
  permissions: [],
  returnsStoreText: true,
  input: z.object({
    pick: z.enum(['all', 'best_selling', 'not_selling', 'low_stock', 'out_of_stock']).default('all'),
    ...period,
    search,
    limit,
  }),
  run(input, inquiry) {
    const [days, lastDay] = spanOf(input)
    // The values must stay in the order of `$2` to `$6`. A search that was left out is sent as
    // null.
    return readDataset(
      inquiry,
      'products',
      {
        xKey: 'product',
        columns: {
          revenue: { label: 'Revenue', isMoney: true },
          price: { label: 'Price', isMoney: true },
          units: { label: 'Units sold' },
          stock: { label: 'In stock' },
          margin_percent: { label: 'Margin (%)' },
        },
      },
      'app.assistant_products($1, $2, $3, $4, $5, $6::text::date)',
      days,
      input.pick,
      input.search ?? null,
      input.limit,
      lastDay,
    )
  },
})

const readCustomers = defineTool({
  name: 'read_customers',
  description:
    'Customers with their ids, those who spent most in a period first, and how many are new or buying.',
  permissions: ['view_customers', 'view_reports'],
  returnsStoreText: true,
  input: z.object({ ...period, search, limit }),
  run(input, inquiry) {
    const [days, lastDay] = spanOf(input)
    return readDataset(
      inquiry,
      'customers',
      {
        xKey: 'customer',
        columns: { spent: { label: 'Spent', isMoney: true }, purchases: { label: 'Purchases' } },
      },
      'app.assistant_customers($1, $2, $3, $4, $5::text::date)',
      days,
      input.search ?? null,
      input.limit,
      lastDay,
    )
  },
})

/**
 * Each text ends inside its where clause, because `findRecords` appends a further `and`. A new
 * entry needs the same ending, the store as `$1` and a `name` column.
 */
const LISTS = {
  categories: 'select id, name from categories where store_id = $1',
  collections: 'select id, name from product_collections where store_id = $1 and deleted_at is null',
  promotions: `select id, name, status, type, value, start_date, end_date from promotions
    where store_id = $1 and deleted_at is null and environment = 'production'`,
}

const findRecords = defineTool({
  name: 'find_records',
  description: 'The ids and names of up to 50 categories, collections or promotions.',
  permissions: [],
  returnsStoreText: true,
  input: z.object({ kind: z.enum(['categories', 'collections', 'promotions']), search }),
  // `kind` can only be a key of `LISTS`, so no input reaches the SQL text. `strpos` looks for the
  // plain text, so % and _ are no wildcards: "sum" finds "Summer Sale".
  run: async (input, inquiry) => ({
    rows: await queryAsCaller(
      inquiry,
      `${LISTS[input.kind]} and strpos(lower(name), lower($2)) > 0 order by name limit 50`,
      input.search ?? '',
    ),
  }),
})

/** The model picks the columns and the look; the figures come from the read, so it can't invent any. */
const showChart = defineTool({
  name: 'show_chart',
  description: 'Draws columns of a dataset that you have read for this question, below your answer.',
  permissions: [],
  input: z.object({
    dataset: z.string(),
    kind: z.enum(['line', 'bar', 'stackedBar', 'horizontalBar', 'donut']),
    title: z.string().min(1).max(120),
    subtitle: z.string().max(160).optional(),
    columns: z.array(z.string()).min(1).max(4).describe('Either all money or all counts'),
  }),
  async run({ dataset, columns, ...look }, { datasets, charts, currency }) {
    const refuse = (reason: string) => new HttpError('invalid_chart', reason)
    const drawnDataset = datasets.get(dataset)
    if (!drawnDataset?.rows.length) throw refuse('There is no such dataset, or it is empty.')
    if (charts.length === MOST_CHARTS) throw refuse(`An answer holds at most ${MOST_CHARTS} charts.`)
    const { xKey, rows } = drawnDataset
    // A column has to be declared for the dataset and occur in at least one row. The series follow
    // the order of the declaration, not the order in which the model named them.
    const drawnColumns = Object.entries(drawnDataset.columns).filter(
      ([key]) => columns.includes(key) && rows.some((row) => key in row),
    )
    // The set ignores repeats: revenue named twice is one column and passes. Revenue with an
    // unknown name finds 1 of 2 and is refused.
    if (drawnColumns.length < new Set(columns).size)
      throw refuse('The dataset has no such column of figures.')
    // A chart has one value format for all its series. Revenue with price passes, as both are
    // money; revenue with units is 1 of 2 and is refused.
    const money = drawnColumns.filter(([, { isMoney }]) => isMoney)
    if (money.length && money.length < drawnColumns.length)
      throw refuse('Money and counts need separate charts.')
    // Each row is cut down to the label and the chosen columns, so ids and other fields stay out
    // of the chart. A figure missing from a row is drawn as 0. Charts of counts get no format or
    // currency.
    charts.push({
      ...look,
      id: crypto.randomUUID(),
      xKey,
      series: drawnColumns.map(([key, { label }]) => ({ key, label })),
      rows: rows.map((row) => Object.fromEntries([xKey, ...columns].map((key) => [key, row[key] ?? 0]))),
      ...(money.length > 0 && { valueFormat: 'currency', currency }),
    })
    return { shown: true }
  },
})

export const READ_TOOLS = [readSales, readProducts, readCustomers, findRecords, showChart]
