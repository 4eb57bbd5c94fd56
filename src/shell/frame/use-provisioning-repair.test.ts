// @vitest-environment happy-dom
import { afterAll, expect, test } from 'vitest'
import { actAs, onSlowServer, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
const { repairProvisioning } = await import('./use-provisioning-repair')

afterAll(() => backend.close())

test('a new store whose set-up took a slow server too long is finished the next time', async () => {
  const { id, token } = await openShop(backend, 'Corner')
  actAs(backend, token)
  const countCategories = async () => {
    // The cast makes the count arrive as a number, where a bigint might come as text.
    const [found] = await backend.database.query<{ count: number }>(
      'select count(*)::int from categories where store_id = $1',
      [id],
    )
    return found?.count
  }
  // Ends the repair call, the one whose body names p_store_id. The function then returns before it
  // sets its marker in localStorage, which would otherwise make the second run stop at once.
  await onSlowServer(
    (body) => body.includes('p_store_id'),
    () => repairProvisioning(id, () => {}),
  )
  // Proves that the slow run left nothing behind, so the categories found later come from the
  // second one.
  expect(await countCategories()).toBe(0)
  await repairProvisioning(id, () => {})
  expect(await countCategories()).toBeGreaterThan(0)
})
