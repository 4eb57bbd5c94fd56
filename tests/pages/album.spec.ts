/*
 * Takes screenshots of the whole application for people to look through, and registers its tests
 * only when SCREENSHOTS names a folder. Most tests sign in to one surface, get its list of paths
 * and hand them to an album that saves into a subfolder. They cover the demo's data, new accounts
 * with nothing in them, and consoles whose requests fail. The last test renders the mails found in
 * the outbox instead.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import PostalMime from 'postal-mime'
import type { DeploymentMode } from '../../src/foundation/deployment/deployment-flags.ts'
import { signInAgency } from '../support/agency.ts'
import { connect, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'
import { startAlbum } from './album.ts'
import { demoExamples, SURFACES } from './every-page.ts'
import { agencyPaths, backOfficePaths, operatorPaths } from './route-tables.ts'

const folder = process.env.SCREENSHOTS
/**
 * With || an empty variable counts as unset too, and falls back to "standard".
 */
const deploymentMode = (process.env.DEPLOYMENT_MODE || 'standard') as DeploymentMode

/** Pages that begin with a record have neither an empty nor a failing state of their own. */
const withoutRecord = (paths: string[]) =>
  paths.filter((path) => !/:|bulk-edit|checkout|credit-offer|payment-/.test(path))

/** From now on nothing that a page asks for arrives. */
const failEverything = (page: Page) =>
  page.route(/\/(rest|functions)\/v1\//, (route) =>
    route.fulfill({ status: 500, json: { message: 'The database is unavailable' } }),
  )

// For people to look at: nothing here fails, so nothing runs unless somebody asks for the pictures.
if (folder) {
  // Reduced motion keeps animations from being caught halfway in a picture.
  test.use({ deploymentMode, contextOptions: { reducedMotion: 'reduce' } })
  // One test walks through many pages, so each gets an hour.
  test.beforeEach(() => test.setTimeout(3_600_000))

  for (const [surface, tour] of Object.entries(SURFACES)) {
    test(`pictures of ${surface}`, async ({ page }) => {
      // Fetched once per surface and passed along with every set of routes the tour visits.
      const examples = await demoExamples()
      const visit = startAlbum(page, join(folder, surface))
      await tour(page, (routes) => visit(routes, examples), deploymentMode)
    })
  }

  for (const wholesale of [false, true])
    test(`pictures of a new ${wholesale ? 'wholesale ' : ''}store`, async ({ page }) => {
      const store = await openStore()
      // The store has to be switched to wholesale before its owner signs in, so that the back
      // office opens in that form from the start.
      if (wholesale)
        await connect(keys().service)
          .from('stores')
          .update({ b2b_enabled: true, vendor_type: 'supplier', wholesale_only: true })
          .eq('id', store.id)
          .throwOnError()
      await signIn(page, store)
      const paths = await backOfficePaths(deploymentMode, wholesale)
      const album = join(folder, wholesale ? 'new wholesale store' : 'new store')
      await startAlbum(page, album, { dialogs: false })(withoutRecord(paths))
    })

  test('pictures of a new agency', async ({ page }) => {
    await signInAgency(page)
    const paths = await agencyPaths()
    await startAlbum(page, join(folder, 'new agency'), { dialogs: false })(withoutRecord(paths))
  })

  for (const wholesale of [false, true])
    test(`pictures of a failing ${wholesale ? 'wholesale ' : ''}back office`, async ({ page }) => {
      await signIn(page, wholesale ? 'supplier' : 'owner', '/profile')
      // The first heading shows that the sign-in is over. If requests failed any earlier, the
      // pictures would show a broken sign-in instead of failing pages.
      await page.locator('h1').first().waitFor()
      await failEverything(page)
      const paths = await backOfficePaths(deploymentMode, wholesale)
      const album = join(folder, wholesale ? 'failing wholesale back office' : 'failing back office')
      await startAlbum(page, album, { dialogs: false })(withoutRecord(paths))
    })

  for (const console of ['operator', 'agency'])
    test(`pictures of a failing ${console} console`, async ({ page }) => {
      const isOperator = console === 'operator'
      await (isOperator ? signInOperator(page, '/super/profile') : signInAgency(page, '/agency/profile'))
      await page.locator('h1').first().waitFor()
      await failEverything(page)
      // The paths are worked out by the test itself, outside the page, so the failing route
      // doesn't touch them.
      const paths = await (isOperator ? operatorPaths(deploymentMode) : agencyPaths())
      await startAlbum(page, join(folder, `failing ${console} console`), { dialogs: false })(
        withoutRecord(paths),
      )
    })

  test('pictures of the mails that have been sent', async ({ page }) => {
    const outbox = join(process.env.E2E_DATA ?? '', 'outbox')
    // Without an outbox there are no files, and the test passes without taking a picture.
    const files = existsSync(outbox) ? readdirSync(outbox).filter((file) => file.endsWith('.eml')) : []
    for (const file of files) {
      const { subject = '', html } = await PostalMime.parse(readFileSync(join(outbox, file)))
      // A mail that has only plain text is skipped.
      if (!html) continue
      await page.setContent(html)
      // One width for a mail program on a desktop and one for a phone.
      for (const width of [600, 360]) {
        await page.setViewportSize({ width, height: 800 })
        // Whatever isn't a letter, digit or underscore becomes a hyphen, so "Re: Opening soon" at
        // 600 is saved as "Re-Opening-soon-600". Mails with the same subject share a file name,
        // and the last one read stays.
        const name = `${subject} ${width}`.replace(/\W+/g, '-')
        await page.screenshot({ path: join(folder, 'mails', `${name}.png`), fullPage: true })
      }
    }
  })
}
