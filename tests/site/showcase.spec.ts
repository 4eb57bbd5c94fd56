/*
 * Watches the animated parts of the public pages in three conditions: running, stopped after the
 * visitor leaves, and still under reduced motion. Where time matters, the browser clock is
 * replaced before the page loads and run forward by hand, so ten seconds pass at once. Stillness
 * is proved by comparing the markup before and after. The stories are also laid open and checked
 * for accessibility in each colour tone.
 */
import { expect, expectAccessible, test } from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'

test("the home page's demonstrations run, and stop when it is left", async ({ page }) => {
  await page.goto(onHost('www'))
  const stock = page.locator('[data-demo=stock]')
  // Polled, because the number falls as the demonstration runs; text that is not a number yields
  // NaN, which is not below 125, and is tried again.
  await expect.poll(async () => Number(await stock.textContent())).toBeLessThan(125)
  await expect(page.locator('.lp-order-row')).toHaveCount(3)

  // What is far below the screen neither starts nor costs anything.
  await expect(page.locator('.lp-je')).toHaveCount(0)

  await page.getByRole('button', { name: 'See it in action' }).click()
  await page.getByRole('button', { name: 'In-store sale' }).click()
  await expect(page.locator('#ecosystem')).toContainText('$64.00')

  const lever = page.getByRole('button', { name: 'Win back the carts that hesitate' })
  await lever.hover()
  await expect(lever).toHaveClass(/\bon\b/)

  // The part above ran in real time. The reload makes the page set its timers anew under the
  // replaced clock, which can then be run forward.
  await page.clock.install()
  await page.reload()
  // A handle holds on to the element itself, even once it has been taken out of the document,
  // where a locator would find nothing.
  const left = await page.locator('[data-screen-label=Home]').elementHandle()
  await page.getByRole('navigation', { name: 'Primary' }).getByRole('link', { name: 'Features' }).click()
  await expect(page.locator('[data-screen-label=Features]')).toBeVisible()
  const before = await left?.innerHTML()
  await page.clock.runFor(10_000)
  // A timer that outlived the page would have changed the detached markup within these ten
  // seconds.
  expect(await left?.innerHTML()).toBe(before)
})

test('the example score follows the pointer until a dimension is pinned, and the explorer switches', async ({
  page,
}) => {
  await page.goto(onHost('www', '/features'))
  const score = page.locator('main [aria-live=polite]')
  const dimension = (name: string) => page.getByRole('button', { name })
  await expect(score).toContainText('724 / 850')
  await dimension('Stability & standing').hover()
  await expect(score).toContainText('735')
  // The click pins this dimension at 751, so hovering over another one no longer moves the score,
  // as it did before with 735.
  await dimension('Commercial performance').click()
  await dimension('Customer & demand').hover()
  await expect(score).toContainText('751')
  await page.getByRole('link', { name: 'Back to the overall score' }).click()
  await expect(score).toContainText('724')

  await page.getByRole('tab', { name: 'Understand' }).press('Enter')
  await expect(page.getByRole('tabpanel').locator('canvas')).toBeVisible()
})

for (const path of ['/', '/features']) {
  test(`under reduced motion ${path} stands still and is all there, on a phone too`, async ({ page }) => {
    await page.emulateMedia({ reducedMotion: 'reduce' })
    await page.setViewportSize({ width: 360, height: 780 })
    await page.clock.install()
    await page.goto(onHost('www', path))
    const main = page.getByRole('main')
    await expect(main.locator('[data-screen-label]')).toBeVisible()
    // Two seconds let the page finish its start, and whatever changes after that counts as
    // movement.
    await page.clock.runFor(2000)
    const before = await main.innerHTML()
    await page.clock.runFor(10_000)
    expect(await main.innerHTML()).toBe(before)
    await expect.poll(() => page.evaluate(() => document.getAnimations().length)).toBe(0)
    // Collects the class names of blocks that are not fully opaque or that reach past the right
    // edge, so a failure names the culprits. Content that waits for an animation to reveal it
    // would stay hidden for good here.
    const unseen = await main
      .locator('.mv-reveal, .lp-stagger > *, .lp-je, .lp-order-row')
      .evaluateAll((blocks) =>
        blocks
          .filter(
            (block) =>
              getComputedStyle(block).opacity !== '1' || block.getBoundingClientRect().right > innerWidth,
          )
          .map((block) => block.className),
      )
    expect(unseen).toEqual([])
    await expectAccessible(page)
  })
}

for (const path of ['/marketplaces', '/wholesale', '/agencies']) {
  test(`the story on ${path} is readable in every state`, async ({ page }) => {
    await page.emulateMedia({ reducedMotion: 'reduce' })
    await page.goto(onHost('www', path))
    await expect(page.locator('.sc-scene.on')).toBeVisible()
    // Lays the scenes out one below the other at full opacity, so that one check covers them all
    // and not just the scene being shown.
    await page.addStyleTag({
      content: '.sc-scene { position: static } .sc-scene, .sc-rise, .sc-pop { opacity: 1 }',
    })
    for (const tone of ['grey', 'blue', 'green']) {
      // The function runs in the browser and cannot see the loop's variable, so the tone is handed
      // over as an argument.
      await page.evaluate((tone) => {
        for (const mark of document.querySelectorAll<HTMLElement>('.sc-chip, .sc-status, .sc-button')) {
          mark.dataset.tone = tone
          // Empty marks get a word to show, as contrast can be judged only where there is text.
          // Marks that already have text keep it.
          mark.textContent ||= tone
        }
      }, tone)
      await expectAccessible(page)
    }
  })
}
