import { afterAll, expect, test, vi } from 'vitest'
import { vacuumChangedTables } from '../../server/database/housekeeping.ts'
import { openTestApp } from '../app-client.ts'

// The catalogue cache would wait for a browser's session after each write.
vi.mock('@/services/products/product-catalog', () => ({ refreshProductCatalog: async () => {} }))

const backend = await openTestApp()
afterAll(() => backend.close())
const { runMonth } = await import('./run-month.ts')
const { checkMonth } = await import('./checks.ts')

/** Four seeds in a row cover every combination. */
const years = (process.env.SEEDS ?? 'harvest,rains').split(',').map((seed, index) => ({
  seed,
  isMarketplace: index % 2 === 0,
  pricesIncludeTax: [1, 2].includes(index % 4),
}))

test.each(years)(
  'after a year of mixed business all figures agree: seed $seed, marketplace $isMarketplace, tax included $pricesIncludeTax',
  async (settings) => {
    for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    const { month, missed } = await runMonth(backend, settings)
    await checkMonth(month)
    expect(missed, 'steps that never came to happen').toEqual([])
    // Days pass for all stores, so that the next year would take longer.
    await backend.database.query('delete from stores where id = $1', [month.storeId])
    await vacuumChangedTables(backend.database)
  },
  300_000,
)
