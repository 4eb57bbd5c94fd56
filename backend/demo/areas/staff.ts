import { hashOfLink, makeToken } from '../../server/auth/codes.ts'
import { createEndpoint } from '../../server/webhooks/endpoints.ts'
import { asUser, type Demo } from '../demo-context.ts'

/** An open invitation, and a webhook endpoint that is disabled so that the demo posts to nobody. */
export default async function seedStaff(demo: Demo): Promise<void> {
  const { backend, people, stores } = demo
  await asUser(demo, people.owner, stores.first, async (inside) => {
    await inside.query(`select app.invite($1, 'wanjiru@example.com', 'cashier', $2)`, [
      stores.first,
      hashOfLink(makeToken()),
    ])
    await createEndpoint(backend, inside, stores.first, {
      url: 'https://warehouse.example.com/webhooks',
      events: ['order.paid', 'product.stock_low', 'product.out_of_stock'],
      enabled: false,
    })
  })
}
