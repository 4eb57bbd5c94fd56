/*
 * Fills a store's office side with made-up history: running costs, invoices to companies and the
 * balances the ledger starts from. Rows are built in memory with their ids, so that they can point
 * at each other, and then stored through insertRows. Ledger entries go to the shared books in the
 * same loops, under the id of the expense or invoice. Each entry line is an account, a debit, a
 * credit and a text, and both sides of an entry are equal. Days count back from today, so a
 * negative number lies ahead.
 */
import type { Queries, Row } from '../server/database/database.ts'
import { type Books, cashOrBank } from './books.ts'
import type { Random } from './random.ts'
import { insertRows } from './rows.ts'
import type { Article } from './shelves.ts'
import { dateOf, shopTime } from './shop-time.ts'

const DAY = 86400000

/** Category, its account, monthly budget, and what is paid every month: days ago of the latest payment, amount, words, method. */
const COSTS: [string, string, number, [number, number, string, string][]][] = [
  ['Rent & Lease', '6001', 165000, [[11, 165000, 'Shop and roastery, Ngong Lane', 'Bank Transfer']]],
  [
    'Salaries & Wages',
    '6003',
    400000,
    [
      [4, 352000, 'Salaries', 'Bank Transfer'],
      [12, 24500, 'Weekend shifts', 'M-Pesa'],
    ],
  ],
  [
    'Utilities',
    '6002',
    45000,
    [
      [7, 28400, 'Electricity for the roaster and the shop', 'M-Pesa'],
      [9, 6500, 'Fibre internet', 'M-Pesa'],
      [15, 4200, 'Water', 'M-Pesa'],
    ],
  ],
  [
    'Marketing & Advertising',
    '6004',
    30000,
    [[18, 18000, 'Neighbourhood magazine, half a page', 'Bank Transfer']],
  ],
  [
    'Office Supplies',
    '6005',
    22000,
    [
      [6, 14200, 'Paper bags and labels', 'M-Pesa'],
      [21, 3100, 'Receipt rolls', 'Cash'],
    ],
  ],
  ['Insurance', '6007', 12500, [[24, 12500, 'Stock and premises', 'Bank Transfer']]],
  ['Bank Fees & Charges', '6009', 5000, [[1, 3850, 'Till and account fees', 'Bank Transfer']]],
  ['Professional Services', '6006', 15000, [[16, 15000, 'Bookkeeping', 'Bank Transfer']]],
  ['Travel & Transportation', '6011', 18000, [[8, 9600, 'Delivery rider’s fuel', 'Cash']]],
  ['Repairs & Maintenance', '6012', 15000, [[27, 8700, 'Roaster service', 'M-Pesa']]],
]

/** Three months of running costs; the newest bills still wait for someone's approval. */
export async function writeExpenses(
  inside: Queries,
  store: string,
  random: Random,
  books: Books,
): Promise<void> {
  const storedCategories = await inside.query<{ id: string; name: string }>(
    'select id, name from expense_categories where store_id = $1',
    [store],
  )
  const categories = new Map(storedCategories.map(({ id, name }) => [name, id]))
  const expenses: Row[] = []
  const templates: Row[] = []
  for (const [name, account, , payments] of COSTS) {
    for (const [latestDay, usual, words, method] of payments) {
      // A fixed bill keeps its amount every month and also gets a recurring template below. The
      // internet bill has to be picked out by its words, because the other utilities vary.
      const fixed =
        ['Rent & Lease', 'Insurance', 'Professional Services'].includes(name) || words === 'Fibre internet'
      // Months are steps of 30 days: rent paid 11 days ago was also paid 41 and 71 days ago.
      for (const month of [0, 1, 2]) {
        const at = shopTime(latestDay + month * 30, random.between(9, 16), random.between(0, 59))
        if (at.getTime() > Date.now()) continue
        // Other bills swing by up to ten percent and are rounded to 50, so electricity at 28400
        // lands between 25550 and 31250.
        const amount = fixed ? usual : Math.round((usual * (0.9 + random.next() * 0.2)) / 50) * 50
        // Anything older than six days is paid. That leaves three open: the salaries of 4 days ago
        // are approved, while the paper bags of 6 days ago and the bank fees of 1 day ago are
        // pending.
        const status = latestDay + month * 30 > 6 ? 'paid' : words === 'Salaries' ? 'approved' : 'pending'
        const id = random.uuid()
        expenses.push({
          id,
          store_id: store,
          category_id: categories.get(name),
          amount,
          date: dateOf(at),
          description: words,
          payment_method: method,
          status,
          created_at: at,
        })
        if (status !== 'paid') continue
        books.post(at, 'EXP', 'EXPENSE', id, `${name} expense ${id}`, [
          [account, amount, 0, `${name} expense`],
          [cashOrBank(method), 0, amount, `Expense payment via ${method}`],
        ])
      }
      if (!fixed) continue
      // The schedule starts on the day of the oldest of the three payments and next falls due 30
      // days after the latest: for rent, 71 days ago and 19 days from now. Only rent is above
      // 50000 and needs approval.
      templates.push({
        id: random.uuid(),
        store_id: store,
        category_id: categories.get(name),
        name: words,
        amount: usual,
        frequency: 'monthly',
        start_date: dateOf(shopTime(latestDay + 60, 12)),
        next_due_date: dateOf(shopTime(latestDay - 30, 12)),
        payment_method: method,
        approval_required: usual > 50000,
        is_active: true,
      })
    }
  }
  await insertRows(inside, 'expenses', expenses)
  await insertRows(inside, 'recurring_expense_templates', templates)
  // Has to run after the expenses are stored, because it sums them from the table, open ones
  // included. A category without expenses gets 0 instead of null.
  await inside.query(
    `update expense_categories c set budget = b.budget,
       spent = coalesce((select sum(e.amount) from expenses e where e.category_id = c.id), 0)
     from jsonb_to_recordset($2::text::jsonb) b (name text, budget numeric) where c.store_id = $1 and c.name = b.name`,
    [store, JSON.stringify(COSTS.map(([name, , budget]) => ({ name, budget })))],
  )
}

/** Whom the shop sends invoices, for what, how much, issued and due how many days ago, and how much has come in. */
const INVOICES: [string, string, number, number, number, number][] = [
  ['Baobab Co-Working', 'Office coffee', 48600, 62, 32, 48600],
  ['Ngong Hills Lodge', 'Wholesale', 126400, 55, 25, 126400],
  ['Lantern Studio', 'Office coffee', 18200, 48, 18, 0],
  ['Savanna Law Partners', 'Office coffee', 32800, 41, 11, 20000],
  ['Mti Restaurant', 'Wholesale', 87500, 36, 6, 40000],
  ['Baobab Co-Working', 'Office coffee', 48600, 31, 1, 48600],
  ['Juniper Events', 'Catering', 64000, 27, -3, 32000],
  ['Ngong Hills Lodge', 'Wholesale', 118900, 22, -8, 0],
  ['Riverside Clinic', 'Office coffee', 15400, 17, -13, 15400],
  ['Mti Restaurant', 'Wholesale', 92300, 8, -22, 0],
  ['Corner Bakery Kilimani', 'Wholesale', 27600, 85, 55, 0],
]

/**
 * Writes two sorts of invoices: those in INVOICES, which are posted to the ledger on issue, and
 * three with article lines, which are not posted here.
 */
export async function writeInvoices(
  inside: Queries,
  store: string,
  random: Random,
  books: Books,
  articles: Article[],
): Promise<void> {
  const names = [...new Set(INVOICES.map(([name]) => name))]
  // Some companies have several invoices, so each name gets one id here and all its invoices share
  // it.
  const companies = new Map(names.map((name) => [name, random.uuid()]))
  const joined = shopTime(300, 10)
  await insertRows(
    inside,
    'customers',
    names.map((name) => ({
      id: companies.get(name),
      store_id: store,
      name,
      email: `accounts@${name.toLowerCase().replace(/[^a-z]/g, '')}.example`,
      phone: `+254 20 000 ${random.between(1000, 9999)}`,
      address: 'Nairobi',
      join_date: joined,
      created_at: joined,
    })),
  )
  const types = new Map(['Office coffee', 'Wholesale', 'Catering'].map((name) => [name, random.uuid()]))
  // Matched to the types by position, so both lists must keep the same order.
  const about = ['Beans by the month', 'Deliveries to kitchens and hotels', 'Coffee bars for events']
  await insertRows(
    inside,
    'collection_types',
    [...types].map(([name, id], n) => ({ id, store_id: store, name, description: about[n] })),
  )

  const payments: Row[] = []
  const invoices = INVOICES.map(([name, type, amount, issued, due, paid], n): Row => {
    const id = random.uuid()
    // More than 50 days past due counts as lost; of the rows above only the one that is 55 days
    // late does.
    const lost = due > 50
    const at = shopTime(issued, 10, n * 4)
    books.post(at, 'AR', 'COLLECTION', id, `Collection receivable ${id}`, [
      ['1101', amount, 0, `Receivable from customer for collection ${id}`],
      ['4001', 0, amount, `Revenue for collection ${id}`],
    ])
    if (paid) {
      // Money comes in five to seven days after issue; the cap at the present keeps a payment for
      // a very recent invoice out of the future.
      const paidAt = new Date(Math.min(Date.now(), at.getTime() + random.between(5, 7) * DAY))
      const payment_method = 'Bank Transfer'
      payments.push({
        id: random.uuid(),
        collection_id: id,
        store_id: store,
        amount: paid,
        payment_date: dateOf(paidAt),
        payment_method,
        transaction_reference: `FT${random.between(10000000, 99999999)}`,
      })
      // The payment moves its part of the claim from receivables to the account of the payment
      // method. With 20000 of 32800 received, 12800 stays open on 1101.
      books.post(paidAt, 'COL', 'COLLECTION', id, `Collection payment ${id}`, [
        [cashOrBank(payment_method), paid, 0, `Collection payment via ${payment_method}`],
        ['1101', 0, paid, 'Customer payment received'],
      ])
    }
    if (lost) {
      // Takes the unpaid rest off receivables as an expense, so that issue, payment and write-off
      // together bring 1101 back to zero for this invoice.
      books.post(shopTime(9, 15), 'BDWO', 'BAD_DEBT_WRITEOFF', id, `Bad debt write-off ${id}`, [
        ['5201', amount - paid, 0, `Bad debt expense for collection ${id}`],
        ['1101', 0, amount - paid, `AR write-off for collection ${id}`],
      ])
    }
    const open = due > 0 ? 'overdue' : 'pending'
    // The order of the status tests matters: a late invoice is overdue even with money on it, as
    // 20000 of 32800 at 11 days late, while 32000 of 64000 with 3 days to go is partial.
    return {
      id,
      store_id: store,
      customer_id: companies.get(name),
      collection_type_id: types.get(type),
      amount,
      amount_paid: paid,
      reference_number: `KC-${String(n + 131).padStart(5, '0')}`,
      status: lost ? 'written_off' : paid === amount ? 'paid' : due > 0 ? open : paid ? 'partial' : open,
      issue_date: dateOf(at),
      due_date: dateOf(shopTime(due, 12)),
      description: type === 'Catering' ? 'Coffee bar for 160 guests' : `${type}, monthly delivery`,
      created_at: at,
    }
  })

  // Bills with lines enter the books when they are paid at the till.
  const quotedArticles = articles
    .filter(({ price, coded }) => price > 900 && price < 5000 && !coded)
    .slice(0, 40)
  const items: Row[] = []
  for (const [n, name] of ['Lantern Studio', 'Juniper Events', 'Riverside Clinic'].entries()) {
    const id = random.uuid()
    const lines = [0, 1, 2].map((sort_order) => {
      // Throws when no uncoded article is priced between 900 and 5000. The same article can turn
      // up on two lines, since each pick is independent.
      const article = random.pick(quotedArticles)
      return {
        id: random.uuid(),
        collection_id: id,
        store_id: store,
        is_product: true,
        variant_id: article.id,
        description: article.name,
        sku: article.sku,
        quantity: random.between(1, 3),
        unit_price: article.price,
        cost_price: article.cost,
        sort_order,
      }
    })
    items.push(...lines)
    // Issued 5, 4 and 3 days ago and due in 25, 26 and 27 days, which gives each the 30 days that
    // the terms below promise.
    const issued = shopTime(5 - n, 14)
    invoices.push({
      id,
      store_id: store,
      customer_id: companies.get(name),
      collection_type_id: types.get('Office coffee'),
      amount: lines.reduce((sum, line) => sum + line.quantity * line.unit_price, 0),
      tax_rate: 16,
      is_tax_included: true,
      amount_paid: 0,
      reference_number: `KC-${String(n + 142).padStart(5, '0')}`,
      status: 'pending',
      issue_date: dateOf(issued),
      due_date: dateOf(shopTime(-25 - n, 12)),
      description: 'Equipment for the office kitchen',
      created_at: issued,
    })
  }
  await insertRows(inside, 'collections', invoices)
  await insertRows(inside, 'collection_payments', payments)
  await insertRows(inside, 'collection_items', items)
  // The invoices above use up KC-00131 to KC-00144, so the next number is 145; it has to move
  // along when an invoice is added.
  await insertRows(inside, 'invoice_settings', [
    {
      id: random.uuid(),
      store_id: store,
      created_at: joined,
      prefix: 'KC',
      next_number: 145,
      footer: 'Asante for brewing with us.',
      terms: 'Payable within 30 days.',
      show_logo: true,
      show_signature: false,
      tax_rate: 16,
      decimal_places: 2,
    },
  ])
}

/** Posts the balances from before the seeded history. */
export function postOpeningBalances(books: Books): void {
  // At 92 days back this comes before the oldest expense above, at 87 days, and the oldest
  // invoice, at 85. Debits and credits both add up to 4339500, so a change to one line needs a
  // counterpart in another.
  books.post(shopTime(92, 8), 'JE', 'MANUAL', null, 'Balances brought forward', [
    ['1001', 38500, 0, 'Tills and safe'],
    ['1002', 1846000, 0, 'Operating account'],
    ['1003', 650000, 0, 'Savings'],
    ['1301', 1420000, 0, 'Roaster, machines and tills'],
    ['1302', 385000, 0, 'Counters and shelves'],
    ['2001', 0, 264500, 'Green coffee, not yet paid'],
    ['2201', 0, 900000, 'Roaster loan'],
    ['3001', 0, 2000000, 'Paid in by the owner'],
    ['3002', 0, 1175000, 'Kept in the business'],
  ])
}
