import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openProgram } from '../../../backend/testing/program.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let queue: typeof import('./posting-queue.ts')
let status: typeof import('./posting-status.ts')

beforeAll(async () => {
  backend = await openProgram()
  shop = await openShop(backend, 'Corner')
  await backend.database.query('select app.provision_store($1, $2)', [shop.id, 'retail'])
  queue = await import('./posting-queue.ts')
  status = await import('./posting-status.ts')
  actAs(shop.token)
})
afterAll(() => backend.close())

function actAs(token: string) {
  globalThis.fetch = (input, init) => {
    const headers = new Headers(init?.headers)
    headers.set('authorization', `Bearer ${token}`)
    return backend.fetch(input, { ...init, headers })
  }
}

describe('x', () => {
  test('y', async () => {
    const [sale] = await backend.database.query<{ id: string }>(
      `insert into sales (store_id, total, payment_method, tax_amount, subtotal_before_tax) values ($1, 108, 'cash', 8, 100) returning id`,
      [shop.id],
    )
    await queue.runPostingTick()
    console.log(await backend.database.query('select * from sales'))
    console.log(await status.getPostingQueueCounts(shop.id))
  })
})
