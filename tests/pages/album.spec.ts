import type { Page } from '@playwright/test'
import { signInAgency } from '../support/agency.ts'
import { openStore, signIn, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'
import { startAlbum } from './album.ts'
import { demoExamples, SURFACES } from './every-page.ts'
import { agencyPaths, backOfficePaths, operatorPaths } from './route-tables.ts'

const folder = process.env.SCREENSHOTS

/** Pages that need a record have no empty state. */
const withoutRecords = (paths: string[]) =>
  paths.filter((path) => !/[:*]|checkout|payment-|credit-offer|bulk-edit/.test(path))

/** The frame is there, and nothing that a page asks for. */
async function failEverything(page: Page) {
  await page.locator('h1').first().waitFor()
  await page.route(/\/(rest|functions)\/v1\//, (route) =>
    route.fulfill({ status: 500, json: { message: 'The database is unavailable' } }),
  )
}

// Pictures are for people to look at; nothing here fails.
if (folder) {
  test.use({ contextOptions: { reducedMotion: 'reduce' } })
  test.beforeEach(() => test.setTimeout(3_600_000))

  for (const [surface, tour] of Object.entries(SURFACES)) {
    test(`pictures of ${surface}`, async ({ page, deploymentMode }) => {
      const examples = await demoExamples()
      const visit = startAlbum(page, `${folder}/${surface.replace(/\W+/g, '-')}`)
      await tour(page, (routes) => visit(routes, examples), deploymentMode)
    })
  }

  test('pictures of a new store', async ({ page, deploymentMode }) => {
    await signIn(page, await openStore())
    const visit = startAlbum(page, `${folder}/new-store`, { dialogs: false })
    await visit(withoutRecords(await backOfficePaths(deploymentMode, false)))
  })

  test('pictures of a new agency', async ({ page }) => {
    await signInAgency(page)
    await startAlbum(page, `${folder}/new-agency`, { dialogs: false })(withoutRecords(await agencyPaths()))
  })

  test('pictures of a failing back office', async ({ page, deploymentMode }) => {
    await signIn(page, 'owner', '/profile')
    await failEverything(page)
    const visit = startAlbum(page, `${folder}/failing-back-office`, { dialogs: false })
    await visit(withoutRecords(await backOfficePaths(deploymentMode, false)))
  })

  test('pictures of a failing operator console', async ({ page, deploymentMode }) => {
    await signInOperator(page, '/super/profile')
    await failEverything(page)
    const visit = startAlbum(page, `${folder}/failing-operator-console`, { dialogs: false })
    await visit(withoutRecords(await operatorPaths(deploymentMode)))
  })
}
