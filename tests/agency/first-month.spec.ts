import type { Browser, Page } from '@playwright/test'
import { enterAgencyCode, signInAgency } from '../support/agency.ts'
import { connect, expect, keys, mailTo, signIn, test } from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'

const password = 'a good password'

const PAGES = {
  merchants: ['Merchants', 'Wholesale', 'Onboarding', 'Messages', 'Catalogue', 'Standing Rules'],
  team: ['Team'],
  branding: ['Brand & Theme', 'Appearance', 'Domains'],
  integrations: ['Connect apps', 'Integrations', 'Apps'],
  support: ['Support'],
}

const newPage = async (browser: Browser) => (await browser.newContext()).newPage()

const expectNoPlatform = (page: Page) => expect(page.locator('body')).not.toContainText('Merovant')

/** Opens every page of the console: the member's own section, and the refusal of each other one. */
async function tryEverySection(page: Page, own: string) {
  for (const [section, names] of Object.entries(PAGES))
    for (const name of names) {
      await page.getByRole('link', { name, exact: true }).click()
      const refusal = page.getByText(/^Your access does not include the \w+ section$/)
      if (section === own) {
        await expect(page.getByRole('main').getByRole('heading', { level: 1 }).first()).toBeVisible()
        await expect(refusal).toBeHidden()
      } else await expect(refusal).toBeVisible()
    }
}

async function openMerchantStore(page: Page, email: string, store: string) {
  await page.goto(/http\S+token=[\w-]+/.exec((await mailTo(email, 'Join')).text ?? '')?.[0] ?? '')
  await expect(page.getByRole('heading', { name: 'Join Harbour Studio' })).toBeVisible()
  await expectNoPlatform(page)
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Store name').fill(store)
  await page.getByRole('button', { name: 'Create my store' }).click()
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page).toHaveTitle(/Dashboard/)
  await expectNoPlatform(page)
}

test("an agency's team and merchants each see what is theirs, under its name", async ({
  page,
  browser,
  baseURL,
}) => {
  test.setTimeout(600_000)
  const { id, slug } = await signInAgency(page, '/agency/clients')
  const service = connect(keys().service)
  const merchants = ['Bakery', 'Florist'].map((store) => ({
    store,
    email: `${store.toLowerCase()}-${slug}@e2e.test`,
  }))
  for (const { email } of merchants) {
    await page.getByLabel('Email').fill(email)
    await page.getByRole('button', { name: 'Send invitation' }).click()
    await expect(page.getByRole('link', { name: email })).toBeVisible()
  }

  for (const section of Object.keys(PAGES)) {
    const member = { email: `${section}-${slug}@e2e.test`, password }
    const { data } = await connect().auth.signUp(member)
    await service
      .from('agency_members')
      .insert({ agency_id: id, user_id: data.user?.id ?? '', role: 'member', capabilities: [section] })
      .throwOnError()
    const colleague = await (await browser.newContext({ baseURL })).newPage()
    await signIn(colleague, member, '/agency')
    await enterAgencyCode(colleague, member.email)
    await tryEverySection(colleague, section)
    await colleague.context().close()
  }

  const [bakery, florist] = [await newPage(browser), await newPage(browser)]
  const [first, second] = merchants as [(typeof merchants)[0], (typeof merchants)[0]]
  await openMerchantStore(bakery, first.email, first.store)
  await openMerchantStore(florist, second.email, second.store)
  await florist.goto(onHost(slug, '/terms'))
  await expect(florist).toHaveTitle('Terms of Service · Harbour Studio')
  await expect(florist.getByRole('banner')).toHaveText('Harbour Studio')
  for (const file of ['/robots.txt', '/llms.txt'])
    expect(await (await florist.goto(onHost(slug, file)))?.text()).not.toContain('Merovant')
})
