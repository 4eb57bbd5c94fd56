import { randomBytes, randomInt } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { AxeBuilder } from '@axe-core/playwright'
import { test as base, expect, type Page } from '@playwright/test'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import PostalMime, { type Email } from 'postal-mime'
import ws from 'ws'
import type { DemoPerson } from '../../backend/demo/known.ts'
import type { Keys } from '../../backend/server/keys.ts'
import type { ProviderName } from '../../backend/server/providers/directory.ts'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import type { Database } from '../../src/foundation/backend/database.ts'
import type { DeploymentMode } from '../../src/foundation/deployment/deployment-flags.ts'
import { namespacedKey, storageNamespace } from '../../src/foundation/runtime/local-storage.ts'
import { relayProvider } from './provider-relay.ts'
import { selectServer } from './servers.ts'

export { expect }

const dataFolder = () => process.env.E2E_DATA ?? ''

interface Fixtures {
  /** Until the test ends, the server's requests to these providers reach the stand-in. */
  standInFor(names: readonly ProviderName[], standIn: { url: string }): Promise<void>
}

interface WorkerFixtures {
  /** `test.use({ deploymentMode: 'marketplace' })` at the top of a file runs it against a server in that mode. */
  deploymentMode: DeploymentMode
  serverAddress: string
}

/** A page of the running app; an uncaught error in it fails the test. */
export const test = base.extend<Fixtures, WorkerFixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's dependencies from this pattern
  standInFor: async ({}, use) => {
    const closers: (() => Promise<void>)[] = []
    await use(async (names, { url }) => {
      // In one order everywhere, so that two workers never wait for each other.
      for (const name of [...names].sort()) closers.push(await relayProvider(name, url))
    })
    for (const close of closers) await close()
  },
  deploymentMode: ['standard', { scope: 'worker', option: true }],
  serverAddress: [
    async ({ deploymentMode }, use) => use(await selectServer(deploymentMode)),
    { scope: 'worker', auto: true, timeout: 300_000 },
  ],
  baseURL: ({ serverAddress }, use) => use(serverAddress),
  page: async ({ page }, use) => {
    const uncaught: Error[] = []
    page.on('pageerror', (error) => uncaught.push(error))
    await use(page)
    expect(uncaught).toEqual([])
  },
})

interface Credentials {
  email: string
  password: string
}

const credentialsOf = (person: DemoPerson | Credentials): Credentials =>
  typeof person === 'string' ? { email: `${person}@demo.test`, password: DEFAULT_DEMO_PASSWORD } : person

/** Signs in through the API, stores the session as the sign-in page would, and opens the path. */
export async function signIn(
  page: Page,
  person: DemoPerson | Credentials,
  path = '/dashboard',
  client = connect(),
): Promise<void> {
  const { email, password } = credentialsOf(person)
  const { data, error } = await client.auth.signInWithPassword({ email, password })
  if (error) throw error
  const [profile, memberships] = await Promise.all([
    client.from('users').select('*').eq('id', data.user.id).single().throwOnError(),
    client
      .from('user_stores')
      .select('*, store:stores(*)')
      .match({ user_id: data.user.id, is_active: true })
      .throwOnError(),
    // Any static file gives access to the origin's storage without starting the client.
    page.goto('/manifest.json'),
  ])
  const stores = memberships.data.map((row) => ({ ...row, permissions: row.permissions ?? [] }))
  const entries = Object.entries({
    backend_session: JSON.stringify(data.session),
    user: JSON.stringify({ ...profile.data, stores }),
    session: 'established',
  }).map(([name, value]) => ({ key: namespacedKey(storageNamespace(), name), value }))
  await page.evaluate((entries) => {
    localStorage.clear()
    for (const { key, value } of entries) localStorage.setItem(key, value)
  }, entries)
  await page.goto(path)
}

/** On the sign-in page. */
export async function submitSignIn(page: Page, { email, password }: Credentials): Promise<void> {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign in' }).click()
}

/** For tests about signing in. Without a path, the user lands on their own first page. */
export async function signInWithForm(page: Page, person: DemoPerson | Credentials, path = ''): Promise<void> {
  const { email, password } = credentialsOf(person)
  await page.goto(`/login?redirect=${encodeURIComponent(path)}`)
  await submitSignIn(page, { email, password })
  await page.waitForURL((url) => url.pathname !== '/login')
}

/** Proves the address of an account, which opening a store takes; its sessions end with that. */
export async function confirmAddress({ email, password }: Credentials): Promise<void> {
  const { auth } = connect()
  await auth.signInWithOtp({ email })
  const token = (await mailTo(email, 'sign-in code')).text?.match(/^\d{6}$/m)?.[0] ?? ''
  const { error } = await auth.verifyOtp({ email, token, type: 'email' })
  if (error) throw error
  await auth.updateUser({ password })
}

export interface FreshStore extends Credentials {
  id: string
  /** The owner's own client, for seeding a test's data. */
  client: SupabaseClient<Database>
}

/** The keys of the running program. */
export const keys = () => JSON.parse(readFileSync(join(dataFolder(), 'keys.json'), 'utf8')) as Keys

/** A client for what a test does outside the browser; with the service key it may write everywhere. */
export function connect(key = keys().anon): SupabaseClient<Database> {
  return createClient<Database>(process.env.E2E_ADDRESS ?? '', key, {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: ws as never },
    // Each is another person somewhere else: the program lets one sender open only so many accounts.
    global: {
      headers: {
        'x-forwarded-for': `2001:db8:${randomBytes(2).toString('hex')}:${randomBytes(2).toString('hex')}::1`,
      },
    },
  })
}

/** A store of one's own with its owner, so that parallel tests don't disturb each other. */
export async function openStore(name = 'Corner Shop'): Promise<FreshStore> {
  const client = connect()
  // A run opens hundreds of stores, and no two may get the same code.
  const code = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, '0')
    .toUpperCase()
  const email = `owner-${code.toLowerCase()}@e2e.test`
  const password = randomBytes(12).toString('hex')
  const account = await client.auth.signUp({ email, password, options: { data: { name: 'Ada Owner' } } })
  if (account.error) throw account.error
  // With the service key, since in a marketplace owners can't open a store themselves.
  const service = connect(keys().service)
  const store = await service
    .from('stores')
    .insert({
      store_name: name,
      store_code: code,
      owner_id: account.data.user?.id,
      country: 'KE',
      currency: 'KES',
      // Without one, the first page opened would take over the browser's.
      timezone: 'America/New_York',
    })
    .select('id')
    .single()
    .throwOnError()
  await service
    .from('store_currencies')
    .insert({ store_id: store.data.id, currency_code: 'KES', is_default: true })
    .throwOnError()
  const provisioned = await client.rpc('provision_store_defaults', {
    p_store_id: store.data.id,
    p_owner_id: account.data.user?.id ?? null,
    p_business_type: 'retail',
    p_country: 'KE',
  })
  if (provisioned.error) throw new Error(provisioned.error.message)
  return { id: store.data.id, email, password, client }
}

/** The newest mail to this address, with `subject` in its subject if given; waits until there is one. */
export async function mailTo(recipient: string, subject = ''): Promise<Email> {
  const folder = join(dataFolder(), 'outbox')
  let foundMail: Email | undefined
  await expect
    .poll(async () => {
      // The program makes the folder for its first mail.
      const files = existsSync(folder) ? readdirSync(folder).filter((file) => file.endsWith('.eml')) : []
      for (const file of files.sort().reverse()) {
        const mail = await PostalMime.parse(readFileSync(join(folder, file)))
        if (!mail.to?.some((one) => one.address === recipient)) continue
        if (!(mail.subject ?? '').includes(subject)) continue
        foundMail = mail
        return true
      }
      return false
    })
    .toBe(true)
  if (!foundMail) throw new Error(`No mail to ${recipient}`)
  return foundMail
}

/**
 * A menu or dialog that is still fading in doesn't have its colours yet. What the page changes during the check takes its new
 * ones at once.
 */
async function holdTransitions(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(async () => {
    const brief = document
      .getAnimations()
      .filter(
        ({ playState, effect }) =>
          playState === 'running' && Number(effect?.getComputedTiming().endTime) <= 1000,
      )
    await Promise.allSettled(brief.map(({ finished }) => finished))
    const still = new CSSStyleSheet()
    still.replaceSync('*, ::before, ::after { transition: none !important }')
    document.adoptedStyleSheets.push(still)
  })
  return () => page.evaluate(() => void document.adoptedStyleSheets.pop())
}

/** The WCAG 2.1 AA rules that the open page breaks, each with its elements. */
export async function accessibilityViolations(page: Page, exceptRules: string[] = []): Promise<string[]> {
  const resume = await holdTransitions(page)
  const hasFrames = page.frames().length > 1
  // Evaluating axe's source costs as much as running it, so a document gets it once.
  const isInjected = !hasFrames && (await page.evaluate(() => 'axe' in window))
  const { violations } = await new AxeBuilder({ page, axeSource: isInjected ? ';' : undefined })
    // Only frames need their results merged in a second page.
    .setLegacyMode(!hasFrames)
    .options({ resultTypes: ['violations'] })
    .withTags(['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'])
    // A notice that is just fading has no contrast to judge.
    .exclude(['[data-sonner-toaster]', ...exceptRules].join(', '))
    .analyze()
  await resume()
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map((node) => node.target).join(', ')}`)
}

/** Holds the open page to what people with a screen reader or weak eyes need. */
export async function expectAccessible(page: Page): Promise<void> {
  expect(await accessibilityViolations(page)).toEqual([])
}
