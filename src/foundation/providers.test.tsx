// @vitest-environment happy-dom
import { QueryClientProvider } from '@tanstack/react-query'
import { useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { MemoryRouter, type NavigateFunction, Route, Routes, useLocation, useNavigate } from 'react-router'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { takeToasts } from '@/ui/toast'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { createAccount } from '../../backend/server/auth/accounts.ts'
import { openTestApp } from '../../backend/testing/app-client.ts'
import { readPermissionCache } from './auth/permission-cache.ts'
import { type AuthContextValue, useAuth } from './auth/use-auth.ts'
import { type CurrencyContextValue, useCurrency } from './money/use-currency.ts'
import { type StoreContextValue, useStore } from './store/use-store.ts'

/**
 * One backend and one database serve all tests here. Rows that a test changes stay changed unless
 * it puts them back.
 */
const backend = await openTestApp()
vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {}, removeEventListener() {} }))

/**
 * Static imports run before any other line of a module. These modules are imported dynamically so
 * that they load after the test backend is open and matchMedia is stubbed.
 */
const { AuthProvider } = await import('./auth/auth-provider.tsx')
const { signOutSession } = await import('./auth/auth-service.ts')
const { registerAccount } = await import('./auth/registration-service.ts')
const { backendClient: client } = await import('./backend/backend-client.ts')
const { CurrencyProvider } = await import('./money/currency-provider.tsx')
const { usePermissions } = await import('./auth/use-permissions.ts')
const { ProtectedRoute } = await import('./auth/protected-route.tsx')
const { appQueryClient } = await import('./backend/query-client.ts')
const { StoreProvider } = await import('./store/store-provider.tsx')
const { forgetUserStores } = await import('./store/store-service.ts')

/**
 * The latest values seen by the mounted page. Watch overwrites them whenever it renders, so the
 * tests read them afresh after each wait instead of keeping copies.
 */
let auth: AuthContextValue
let store: StoreContextValue
let money: CurrencyContextValue
let path: string
let mayView: (permission: string) => boolean
let setWriting: (isWriting: boolean) => void
let go: NavigateFunction
const openBooks = vi.fn()

/**
 * Renders nothing, so that the text of the body is exactly what the route or a refusal shows.
 */
function Watch() {
  auth = useAuth()
  store = useStore()
  money = useCurrency()
  mayView = usePermissions().hasPermission
  go = useNavigate()
  const { pathname, search } = useLocation()
  path = pathname + search
  return null
}

/**
 * Stands for a page with a form: setWriting(true) marks its changes as unsaved, and the guard is
 * told so.
 */
function Team() {
  const [isWriting, set] = useState(false)
  setWriting = set
  useUnsavedChangesGuard(isWriting)
  return 'The team'
}

/**
 * Calls the spy while rendering, so a test can prove that the page didn't even render for an
 * instant.
 */
function Books() {
  openBooks()
  return 'The books'
}

/**
 * A component of its own because useStore has to be called below StoreProvider. It passes
 * refreshStores on to AuthProvider, which therefore needn't reach for the store context itself.
 */
function Session() {
  return (
    <AuthProvider refreshStores={useStore().refreshStores}>
      <CurrencyProvider>
        <Watch />
        <Routes>
          <Route
            path="/users"
            element={
              <ProtectedRoute permission="view_users">
                <Team />
              </ProtectedRoute>
            }
          />
          <Route
            path="/accounting"
            element={
              <ProtectedRoute permission="view_accounting">
                <Books />
              </ProtectedRoute>
            }
          />
          <Route path="*" element="Anywhere" />
        </Routes>
      </CurrencyProvider>
    </AuthProvider>
  )
}

let root: Root | undefined

/** Opens the page as a browser does: what was there before is gone. */
async function openPage(at = '/users?tab=all') {
  root?.unmount()
  root = createRoot(document.body)
  // Emptied so that the wait below ends with the new tree's first render and not with the path
  // left by the old one.
  path = ''
  root.render(
    <QueryClientProvider client={appQueryClient}>
      <MemoryRouter initialEntries={[at]}>
        <StoreProvider>
          <Session />
        </StoreProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  )
  await vi.waitFor(() => expect(path).not.toBe(''))
}

const password = 'Difference1'
const as = (name: string) => ({ email: `${name}@shop.test`, password })
/**
 * The tests count on taking the toasts also emptying the list, so each check sees only what came
 * since the last one.
 */
const toastTexts = () => takeToasts().map(({ title, description }) => `${title}: ${description}`)
/**
 * Leaves out the session and the last store, so that the tests can compare the rest exactly.
 */
const stored = () => Object.keys(localStorage).filter((key) => !/backend_session|last_store/.test(key))

// Sets up an owner of two stores in KES, an owner of one store in USD, and a cashier at the first
// owner's store ADAONE. The different currencies reveal it when one person's store shines through
// to the next.
beforeAll(async () => {
  const business = { role: 'owner', business_currency: 'KES' }
  for (const name of ['ada', 'bob']) await createAccount(backend, as(name))
  await registerAccount({
    ...as('ada'),
    ...business,
    name: 'Ada',
    store_name: 'Ada One',
    store_code: 'ADAONE',
  })
  // The same account registers again, which gives it a second store.
  await registerAccount({
    ...as('ada'),
    ...business,
    name: 'Ada',
    store_name: 'Ada Two',
    store_code: 'ADATWO',
  })
  const bob = {
    ...as('bob'),
    ...business,
    business_currency: 'USD',
    name: 'Bob',
    store_name: 'Bob',
    store_code: 'BOBBOB',
  }
  await registerAccount(bob)
  await client.auth.signUp({ ...as('cas'), options: { data: { name: 'Cas' } } })
  // The cashier joins by a direct insert.
  await backend.database.query(
    `insert into user_stores (user_id, store_id, role) select u.id, s.id, 'cashier'
     from users u, stores s where u.email = 'cas@shop.test' and s.store_code = 'ADAONE'`,
  )
  // Registration and sign-up may leave a session behind; the tests begin signed out.
  await signOutSession()
})
afterAll(() => backend.close())
// Signs out first, while the session is still in storage, and then empties both storages and the
// toasts. The database isn't reset, so the order of the tests matters.
beforeEach(async () => {
  await signOutSession()
  localStorage.clear()
  sessionStorage.clear()
  takeToasts()
})

const signIn = (name: string) => auth.login(as(name))

test('an owner signs in, switches between two stores and signs out, leaving nothing to the next person', async () => {
  await openPage()
  await vi.waitFor(() => expect(path).toBe('/login?redirect=%2Fusers%3Ftab%3Dall'))

  await signIn('ada')
  expect(toastTexts()).toEqual(['Login successful: Welcome back, Ada!'])
  // The routes hold no login page that would follow the redirect, so the test opens the page
  // itself.
  await openPage()
  expect(document.body.textContent).toBe('The team')
  expect(store.stores.map(({ store_code }) => store_code).sort()).toEqual(['ADAONE', 'ADATWO'])
  await vi.waitFor(() => expect(money.formatPrice(5)).toBe('KSh 5.00'))

  // Which store opens first is not fixed, so the test takes whichever one isn't open.
  const other = store.stores.find(({ id }) => id !== store.currentStore?.id)
  if (!other) throw new Error('no second store')
  await store.switchStore(other)
  expect(toastTexts()).toEqual([`Store switched: Switched to ${other.store_name}`])
  // The query names no store. Getting only the other store's roles back shows that the switch
  // reached the backend as well as the page.
  const { data } = await client.from('roles').select('store_id').not('store_id', 'is', null)
  expect(new Set(data?.map(({ store_id }) => store_id))).toEqual(new Set([other.id]))

  // What is open stays open when the page is loaded again.
  await openPage()
  expect([auth.user?.name, store.currentStore?.id]).toEqual(['Ada', other.id])

  // Plants a cached query that must vanish at sign-out and a key in storage that must survive it.
  appQueryClient.setQueryData([other.id, 'sales'], ['secret'])
  const kept = `store-registration-qr-settings-${auth.user?.id}-1`
  localStorage.setItem(kept, '{}')
  await auth.logout()
  await vi.waitFor(() => expect(path).toBe('/login'))
  expect(toastTexts()).toEqual(['Logged out: You have been successfully logged out.'])
  expect(stored()).toEqual([kept])
  expect([auth.user, store.currentStore, store.stores]).toEqual([null, null, []])
  expect(appQueryClient.getQueryCache().getAll()).toEqual([])

  // The shop's computer stays that shop's.
  await signIn('ada')
  await vi.waitFor(() => expect(store.currentStore?.id).toBe(other.id))
  await auth.logout()
  await vi.waitFor(() => expect(path).toBe('/login'))
  takeToasts()

  // The same browser now serves another person, who must see only their own store, and dollars
  // instead of the KES shown before.
  await signIn('bob')
  await vi.waitFor(() => expect(store.stores.map(({ store_code }) => store_code)).toEqual(['BOBBOB']))
  await vi.waitFor(() => expect(money.formatPrice(5)).toBe('$5.00'))
})

test('a wrong password leaves everyone signed out and says so', async () => {
  await openPage('/login')
  const wrong = { ...as('ada'), password: 'no' }
  await expect(auth.login(wrong)).rejects.toThrow('Invalid email or password')
  // The rejection can arrive before React has rendered the new state, so the error is waited for.
  await vi.waitFor(() => expect(auth.error).toBe('Invalid email or password'))
  expect(auth).toMatchObject({ isAuthenticated: false, isLoading: false })
  expect(toastTexts()).toEqual(['Login failed: Invalid email or password'])
})

test('a session that ended elsewhere is noticed when the page is looked at again', async () => {
  await openPage('/login')
  await signIn('ada')
  await openPage()
  takeToasts()
  // Finds the session by part of its key, and removing it plays the other tab. A window gets no
  // storage event for its own changes, so here the focus event is what prompts the check.
  const key = Object.keys(localStorage).find((name) => name.includes('backend_session')) ?? ''
  localStorage.removeItem(key)
  window.dispatchEvent(new Event('focus'))
  await vi.waitFor(() => expect(path).toMatch(/^\/login\?redirect=/))
  expect(toastTexts()).toEqual(['Session expired: Please sign in again to continue.'])
  expect(auth.isAuthenticated).toBe(false)
  // Only the mark by which other tabs tell this from a sign-out.
  expect(stored().filter((key) => !key.includes('currency'))).toEqual(['merovant:session'])
})

// At this point the cashier role lacks view_users. A later test grants it for good, so this one
// has to run before that.
test('someone without the permission is told so in place of the page', async () => {
  await openPage('/login')
  await signIn('cas')
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Access denied'))
  expect(document.body.textContent).not.toContain('The team')
  expect(document.body.textContent).toContain('Go to Sales')
  expect(stored().some((key) => key.startsWith('user_permissions_cache_'))).toBe(true)
})

test.each([
  ['cashier', 'Go to Sales', '/sales'],
  ['staff', 'Go to your first page', '/dashboard-redirect'],
])('a refused %s is led on: %s', async (role, label, target) => {
  // Changes everyone who isn't an owner, which at this point means the cashier alone.
  const give = (name: string) =>
    backend.database.query(`update user_stores set role = $1 where role <> 'owner'`, [name])
  await give(role)
  // Registered before anything can fail, so that the role is put back for the following tests in
  // any case.
  onTestFinished(async () => void (await give('cashier')))
  await openPage('/login')
  await signIn('cas')
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toContain(label))
  // The button that leads on is recognised by its autofocus mark and not by its label, which
  // differs between the roles.
  document.querySelector<HTMLElement>('[data-autofocus]')?.click()
  await vi.waitFor(() => expect(path).toBe(target))
})

test('what a role may do reaches a page that stays open', async () => {
  await openPage('/login')
  await signIn('cas')
  // Faked before the page opens, since an interval started earlier would keep running on the real
  // clock. setTimeout is not in the list and stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Access denied'))
  // Never taken back: the later tests that expect the cashier to see the team page depend on this
  // grant.
  await backend.database.query(
    `update roles set permissions = permissions || '"view_users"' where name = 'cashier'`,
  )
  // Moves the clock and the intervals on by six minutes without opening the page again, so the new
  // permission can only arrive by the page's own refresh.
  vi.advanceTimersByTime(6 * 60_000)
  await vi.waitFor(() => expect(document.body.textContent).toBe('The team'))
})

test('all parts of a page share one request for the roles when the store’s details change', async () => {
  await openPage('/login')
  await signIn('cas')
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toBe('The team'))
  const answering = globalThis.fetch
  onTestFinished(() => {
    globalThis.fetch = answering
  })
  // Passes each request on to the real fetch and merely records it. It is put in place after the
  // page has settled, so the requests made while opening don't count.
  const asked = vi.fn<typeof fetch>(answering)
  globalThis.fetch = asked
  // A change to the store that has nothing to do with roles, enough to make its details differ at
  // the next refresh.
  await backend.database.query(`update stores set phone = '0700'`)
  await auth.refreshUser()
  const roleRequests = () => asked.mock.calls.filter(([url]) => String(url).includes('/roles?'))
  await vi.waitFor(() => expect(roleRequests()).not.toHaveLength(0))
  // Waits until the permissions are back in the cache. Counting right after the first request
  // could miss a second one that was still to come.
  await vi.waitFor(() =>
    expect(readPermissionCache(store.currentStore?.id ?? '', auth.user?.id ?? '')).not.toBeNull(),
  )
  expect(roleRequests()).toHaveLength(1)
})

test('an open page follows its person: out of a closed store, to another role and out of the account', async () => {
  const sql = (text: string) => backend.database.query(text)
  // Puts back the account's status and the role, wherever the test stops.
  onTestFinished(async () => {
    await sql(`update users set status = 'active'`)
    await sql(`update user_stores set role = 'cashier' where role = 'staff'`)
  })
  await openPage('/login')
  await signIn('cas')
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toBe('The team'))
  // Makes a change in the database and has the page read its person again, instead of waiting for
  // a refresh by itself.
  const follow = async (change: string) => {
    await sql(change)
    await auth.refreshUser()
  }

  await follow(`update stores set is_active = false`)
  await vi.waitFor(() => expect(document.body.textContent).toContain('Ada One is suspended'))
  await follow(`update stores set is_active = true`)
  await vi.waitFor(() => expect(document.body.textContent).toBe('The team'))
  // Unsaved writing keeps an open page in place further down. Here it must not carry over to
  // another page for which the permission was never held.
  setWriting(true)
  await go('/accounting')
  await vi.waitFor(() => expect(document.body.textContent).toContain('Access denied'))
  // A page shown briefly before the refusal would have called the spy.
  expect(openBooks).not.toHaveBeenCalled()
  await go('/users')
  await vi.waitFor(() => expect(document.body.textContent).toBe('The team'))

  setWriting(true)
  await follow(`update user_stores set role = 'staff' where role = 'cashier'`)
  // Waits until the loss of the permission has reached the page. Otherwise the next line would
  // pass merely because nothing had happened yet.
  await vi.waitFor(() => expect(mayView('view_users')).toBe(false))
  expect(document.body.textContent).toBe('The team')
  // Once nothing is unsaved, the refusal that was held back appears.
  setWriting(false)
  await vi.waitFor(() => expect(document.body.textContent).toContain('Access denied'))

  await follow(`update users set status = 'inactive' where email = 'cas@shop.test'`)
  await vi.waitFor(() => expect(path).toBe('/login'))
  expect(auth.error).toBe('This account has been deactivated. Ask your manager.')
  // The stored session has to be gone too, or opening the page again could bring the account back.
  expect((await client.auth.getSession()).data.session).toBeNull()
})

test('two tabs keep a store each, and the next person begins with their own', async () => {
  await openPage('/login')
  await signIn('ada')
  await vi.waitFor(() => expect(store.stores).toHaveLength(2))
  const [first, second] = store.stores
  if (!first || !second) throw new Error('no second store')
  await store.switchStore(first)
  // Plays two tabs in one window. sessionStorage belongs to a single tab while localStorage is
  // shared, so the first tab's entries are copied out, the storage is emptied for the second tab,
  // and they are put back afterwards.
  const tab = { ...sessionStorage }
  sessionStorage.clear()
  await openPage()
  await store.switchStore(second)

  sessionStorage.clear()
  for (const [key, value] of Object.entries(tab)) sessionStorage.setItem(key, value)
  await openPage()
  // The second store was opened last, yet the first tab still finds its own.
  expect(store.currentStore?.id).toBe(first.id)

  await signOutSession()
  localStorage.clear()
  await openPage('/login')
  await signIn('bob')
  await vi.waitFor(() => expect(store.currentStore?.store_code).toBe('BOBBOB'))
})

test('the open store is read anew with the list, and closes for someone who was let go', async () => {
  await openPage('/login')
  await signIn('cas')
  // Drops the list of stores held in memory, opens the page and asks for the list again, so that
  // the changed rows are really read.
  const reload = async () => {
    forgetUserStores()
    await openPage()
    await store.refreshStores(auth.user ?? undefined)
  }
  await backend.database.query(`update stores set timezone = 'Asia/Tokyo'`)
  await reload()
  await vi.waitFor(() => expect(store.currentStore?.timezone).toBe('Asia/Tokyo'))

  // Not put back: from here on the cashier belongs to no store, and the tests below use other
  // accounts.
  await backend.database.query(`delete from user_stores where role = 'cashier'`)
  await reload()
  await vi.waitFor(() => expect(document.body.textContent).toContain('You no longer have access to Ada One'))
  expect(stored()).not.toContain('merovant:current_store_data')
})

test('stores that could not be read are not taken for none, and are asked for again', async () => {
  const reachable = globalThis.fetch
  // Fails only the two requests that read a person's stores and answers the rest as usual, so that
  // signing in still works.
  globalThis.fetch = async (input, init) =>
    /user_stores\?select=store_id|users\?select=home/.test(String(input))
      ? Response.json({ message: 'The database is busy.' }, { status: 500 })
      : reachable(input, init)
  onTestFinished(() => {
    globalThis.fetch = reachable
  })
  await openPage('/login')
  await signIn('bob')
  expect(toastTexts()).toContain('Error loading stores: The database is busy.')
  await openPage()
  await vi.waitFor(() => expect(store.error).toBe('Failed to load stores'))
  await vi.waitFor(() => expect(document.body.textContent).toContain('Your stores could not be loaded'))
  // The backend has to answer again before the click, or the new attempt would fail like the
  // first.
  globalThis.fetch = reachable
  // Takes the first button on the page, which has to be the one that tries again.
  document.querySelector('button')?.click()
  await vi.waitFor(() => expect(document.body.textContent).toBe('The team'))
})

test('the owner of a suspended store is told so, and not that there is none', async () => {
  await openPage('/login')
  await signIn('bob')
  const setActive = (active: boolean) =>
    backend.database.query(`update stores set is_active = $1 where store_code = 'BOBBOB'`, [active])
  await setActive(false)
  onTestFinished(async () => void (await setActive(true)))
  // Without this, the list read at sign-in, when the store was still active, could be used again.
  forgetUserStores()
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Bob is suspended'))
})

// A new account is signed up without a store or a role in one. An empty list must come with
// isInitialized true, which tells it from a list that is still loading.
test('people who work nowhere see no store', async () => {
  await client.auth.signUp({ ...as('eve'), options: { data: { name: 'Eve' } } })
  await openPage('/')
  await signIn('eve')
  await vi.waitFor(() => expect(store.isInitialized).toBe(true))
  expect([store.stores, store.currentStore]).toEqual([[], null])
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toContain("You don't belong to a store yet"))
  await backend.database.query(`update users set is_super_admin = true where email = 'eve@shop.test'`)
  // Signs in anew so that the changed flag is read with the account. The same lack of a store then
  // leads to the operator console.
  await signOutSession()
  await openPage('/login')
  await signIn('eve')
  await openPage()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Open Operator console'))
})
