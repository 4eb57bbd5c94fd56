/*
 * Seeds a wholesale shop with purchase orders in several states, then reads the operator's
 * dashboards and the shop's own to check which orders count. The same rows are read twice by the
 * operator, once before and once after the deployment mode becomes supplier, so the difference
 * comes from the mode alone. The shop's dashboard is read last, under the shop's own token.
 */
import { expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { addOperator } from '../../../backend/testing/operators.ts'
import { openShop } from '../../../backend/testing/shops.ts'

test('the dashboards of a wholesale network count its purchase orders', async () => {
  const backend = await openTestApp()
  try {
    const statistics = await import('./statistics-service')
    const { setSuperAdminContext } = await import('@/foundation/backend/backend-client')
    const shop = await openShop(backend, 'Depot')
    // Three orders of 700 each, numbered after their status; only the fulfilled one gets an
    // invoice, of which 300 is paid.
    await backend.database.query(
      `with buyer as (insert into customers (store_id, name) values ($1, 'Kiosk') returning id),
         account as (insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from buyer returning id),
         placed as (
           insert into b2b_purchase_orders (store_id, buyer_account_id, po_number, status, total)
           select $1, id, 'PO-' || status, status, 700 from account, unnest('{issued,fulfilled,cancelled}'::text[]) status
           returning id, buyer_account_id, status)
       insert into b2b_invoices (store_id, buyer_account_id, purchase_order_id, invoice_number, amount, amount_paid)
       select $1, buyer_account_id, id, 'INV-1', 700, 300 from placed where status = 'fulfilled'`,
      [shop.id],
    )
    // Delivered, and voided afterwards.
    await backend.database.query(
      `with placed as (
         insert into b2b_purchase_orders (store_id, buyer_account_id, po_number, status, total)
         select store_id, id, 'PO-void', 'fulfilled', 700 from b2b_buyer_accounts where store_id = $1 returning *)
       insert into b2b_invoices (store_id, buyer_account_id, purchase_order_id, invoice_number, amount, status)
       select store_id, buyer_account_id, id, 'INV-2', 700, 'void' from placed`,
      [shop.id],
    )
    const { token } = await addOperator(backend)
    // Signs in as the operator on each call and reads four sources side by side, so both readings
    // have the same five places: order count, gross sales, top store's value, recent orders and
    // the last day's orders.
    const seen = async () => {
      actAs(backend, token)
      await setSuperAdminContext()
      const [overview, top, recent, days] = await Promise.all([
        statistics.getPlatformOverview(),
        statistics.getTopStoresBySales(5, 'wholesale'),
        backend.client(token).rpc('operator_recent_orders', { p_limit: 5 }),
        statistics.getOrdersByDay(),
      ])
      return [
        overview.total_orders,
        overview.gross_sales[0]?.amount,
        top[0]?.gmv,
        recent.data?.length,
        days.at(-1)?.orders,
      ]
    }
    expect(await seen()).toEqual([0, undefined, undefined, 0, 0])
    await backend.database.query(`update deployment_config set mode = 'supplier'`)
    // Of the four orders, the cancelled one and the one with the voided invoice drop out. That
    // leaves 2 orders worth 2 × 700 = 1400, while gross sales show the 300 paid.
    expect(await seen()).toEqual([2, 300, 1400, 2, 2])

    actAs(backend, shop.token)
    const { data } = await backend.client(shop.token).rpc('dashboard_wholesale', {
      p_store_id: shop.id,
      p_from: '2000-01-01',
      p_to: '2100-01-01',
    })
    // The issued order is the one to ship, and 700 - 300 = 400 is still owed. The array must match
    // in length too, so both orders fall on a single day.
    expect(data).toMatchObject({
      orders: 2,
      value: 1400,
      toShip: 1,
      outstanding: 400,
      days: [{ value: 1400 }],
    })
  } finally {
    await backend.close()
  }
})
