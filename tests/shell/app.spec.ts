/*
 * Asks the server for pages, built scripts and addresses that don't exist, and checks the caching
 * and the errors it answers with. The second test puts a file into the folder of the previous
 * build and fetches it under the usual asset path.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { expect, test } from '../support/fixtures.ts'

test('every address of the program opens it, and what is missing says so', async ({ page, request }) => {
  await page.goto('/some/page')
  await expect(page.locator('#root')).not.toBeEmpty()

  const script = await page.locator('script[src^="/assets/"]').getAttribute('src')
  const asset = await request.get(script ?? '')
  expect(asset.headers()['cache-control']).toContain('immutable')
  expect((await request.get('/')).headers()['cache-control']).toBe('no-cache')

  for (const path of ['/assets/old-build.js', '/rest/v2/stores', '/missing.png']) {
    // An image is asked for, yet the error must still come as JSON. The path stands in both arrays
    // so that a failure names it.
    const answer = await request.get(path, { headers: { accept: 'image/webp,*/*;q=0.8' } })
    expect([path, answer.status(), (await answer.json()).code]).toEqual([path, 404, 'not_found'])
  }
})

test('pages of an earlier version still find their scripts', async ({ request }) => {
  const [folder, script] = ['dist/previous', '/assets/page-of-yesterday.js']
  mkdirSync(`${folder}/assets`, { recursive: true })
  writeFileSync(folder + script, 'export default 1')
  expect(await (await request.get(script)).text()).toBe('export default 1')
  rmSync(folder + script)
})
