/*
 * Renders an order mail with the backend's own template and looks at it on a phone's width.
 */
import { renderMail } from '../../backend/server/mail/mail-template.ts'
import { expect, test } from '../support/fixtures.ts'

test('a word that is longer than a phone is wide leaves the amounts of a mail in view', async ({ page }) => {
  // Seven times nine letters make a word of 63 without a place to break.
  const text = [`1 × ${'Lampshade'.repeat(7)}: KSh 2,500.00\nTotal: KSh 2,500.00`]
  const { html = '' } = renderMail({ to: 'ada@mail.example', from: 'Kiln', subject: 'Order', text })
  await page.setViewportSize({ width: 360, height: 800 })
  await page.setContent(html)
  // A ratio of 1 means the whole amount, not just its edge.
  await expect(page.getByText('KSh 2,500.00').first()).toBeInViewport({ ratio: 1 })
})
