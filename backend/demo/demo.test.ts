import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { seedDemo } from './demo.ts'
import { DEMO_PEOPLE, DEMO_STORE, type DemoPerson, RIVAL_STORE } from './known.ts'

let backend: TestBackend

beforeAll(async () => {
  backend = await openTestBackend()
  await seedDemo(backend)
})
afterAll(() => backend.close())

async function signedIn(who: DemoPerson) {
  const client = backend.client()
  const { error } = await client.auth.signInWithPassword({
    email: DEMO_PEOPLE[who].email,
    password: backend.settings.demoPassword,
  })
  if (error) throw error
  return client
}

test.each<[DemoPerson, string[]]>([
  ['owner', [DEMO_STORE.name]],
  ['admin', [DEMO_STORE.name]],
  ['manager', [DEMO_STORE.name]],
  ['marketing', [DEMO_STORE.name]],
  ['developer', [DEMO_STORE.name]],
  ['cashier', [DEMO_STORE.name]],
  ['staff', [DEMO_STORE.name]],
  ['rival', [RIVAL_STORE.name]],
  ['operator', []],
  ['shopper', []],
])('%s signs in and works in %j', async (who, stores) => {
  const client = await signedIn(who)
  const { data: session } = await client.auth.getUser()
  const { data } = await client
    .from('user_stores')
    .select('stores(store_name, setup_complete)')
    .eq('user_id', session.user?.id ?? '')
    .throwOnError()
  expect(data).toEqual(stores.map((store_name) => ({ stores: { store_name, setup_complete: true } })))
})
