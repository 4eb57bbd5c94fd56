/*
 * Tests the assistant's saved chats and the drafts that it proposes for approval. No model answers
 * here: chats, charts, promotions and gift cards are written straight to the tables with the
 * service key, and the pages then have to present and act on them. A proposal points to its draft
 * by table and id, so the draft is inserted first. The later steps check that a decision reaches
 * the banner and the list, also when two people decide at the same time.
 */
import { readFile } from 'node:fs/promises'
import { extractText } from 'unpdf'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { hire } from '../support/shop.ts'

/**
 * Three consecutive days with revenue of 900, 1500 and 1200. The day is built with a fixed leading
 * zero, so this pattern holds for up to nine rows.
 */
const CHART = {
  id: 'revenue',
  kind: 'line',
  title: 'Revenue by day',
  xKey: 'day',
  series: [{ key: 'revenue', label: 'Revenue' }],
  rows: [900, 1500, 1200].map((revenue, index) => ({ day: `2025-03-0${index + 1}`, revenue })),
  valueFormat: 'currency',
  currency: 'USD',
}
/**
 * Both products sold nothing, so the total is 0 and a share would be 0 divided by 0. The chart has
 * to show "0%" there.
 */
const UNSOLD = {
  id: 'unsold',
  kind: 'donut',
  title: 'Revenue by product',
  xKey: 'product',
  series: [{ key: 'revenue', label: 'Revenue' }],
  rows: ['Tea', 'Mug'].map((product) => ({ product, revenue: 0 })),
}

test('a past chat is reopened with its chart, downloaded as a PDF and deleted', async ({ page }) => {
  const store = await openStore()
  const service = connect(keys().service)
  // The id is chosen here, so the messages can refer to the conversation without reading it back
  // from the insert.
  const conversation_id = crypto.randomUUID()
  // message_count is stored with the conversation and is not derived by this insert. It has to
  // agree with the two messages below, as the chat's button is later found by "2 messages".
  await service
    .from('assistant_conversations')
    .insert({ id: conversation_id, store_id: store.id, title: 'How are sales?', message_count: 2 })
    .throwOnError()
  const conversation = { store_id: store.id, conversation_id }
  await service
    .from('assistant_messages')
    .insert([
      { ...conversation, seq: 1, role: 'user', content: 'How are sales?' },
      {
        ...conversation,
        seq: 2,
        role: 'assistant',
        content: 'Sales are **steady**.',
        charts: [CHART, UNSOLD],
      },
    ])
    .throwOnError()

  // The question in the address is put into the field but not sent, and it then disappears from
  // the address. Otherwise a reload would fill it in again.
  await signIn(page, store, '/dashboard?assistant=Any+news')
  const panel = page.getByRole('dialog', { name: 'Ask Zov' })
  await expect(panel.getByLabel('Your question')).toHaveValue('Any news')
  await expect(page).toHaveURL(/dashboard$/)
  await panel.getByLabel('Your question').press('Enter')
  await expect(panel).toContainText('The assistant is not connected')

  await panel.getByRole('button', { name: /^How are sales\? 2 messages/ }).click()
  // The axis shows the second row's day in words, so the stored day must have been read as a date
  // and not shifted by a time zone.
  await expect(panel.getByRole('figure', { name: CHART.title })).toContainText('Mar 2')
  await expect(panel.getByRole('figure', { name: UNSOLD.title })).toContainText('Mug 0%')
  await expectAccessible(page)

  await panel.getByLabel('Download transcript: How are sales?').click()
  const downloading = page.waitForEvent('download')
  // The menu is looked up on the page and not in the panel, because it need not be rendered inside
  // the dialog.
  await page.getByRole('menuitem', { name: 'PDF (with charts)' }).click()
  const download = await downloading
  const bytes = await readFile(await download.path())
  // The file is named after the chat: lower case, hyphens for spaces, and no question mark.
  expect(download.suggestedFilename()).toBe('how-are-sales.pdf')
  // The stored answer has asterisks around "steady". Finding the plain sentence proves that the
  // markup was turned into formatting.
  expect((await extractText(new Uint8Array(bytes))).text[0]).toContain('Sales are steady.')
  // The width of an embedded picture stands as plain text in the PDF, so this shows that a chart
  // was drawn into it. Extracting the text alone would not reveal a missing chart.
  expect(bytes.toString('latin1')).toContain('/Width 1440')

  await panel.getByLabel('Delete chat: How are sales?').click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(panel).toContainText('No saved chats yet')

  await panel.getByLabel('Minimize assistant').click()
  await page.getByLabel('Reopen Zov').click()
  // Deleting removed the chat from the list, but what was open in the panel stays readable after
  // it is minimized and reopened.
  await expect(panel).toContainText('Sales are steady.')
})

test('a drafted promotion waits above the list: a manager can’t approve it, the owner can', async ({
  page,
}) => {
  const store = await openStore()
  const service = connect(keys().service)
  const manager = await hire(store, 'manager')
  // The same id goes into the promotion and into target_id of the proposal; this is the link
  // between the two.
  const id = crypto.randomUUID()
  // The period has begun and ends far in the future, so nothing but the draft status keeps the
  // promotion from being live.
  await service
    .from('promotions')
    .insert({
      id,
      store_id: store.id,
      name: 'Ten off',
      type: 'discount',
      value: '10',
      min_purchase: 50,
      status: 'draft',
      start_date: '2025-01-01',
      end_date: '2099-01-01',
    })
    .throwOnError()
  await service
    .from('ai_action_proposals')
    .insert({ store_id: store.id, target_table: 'promotions', target_id: id, rationale: 'A slow week.' })
    .throwOnError()
  const banner = page.getByRole('region', { name: 'AI suggestions' })

  await signIn(page, manager, '/marketing?tab=promotions')
  // The banner puts the stored 10 and the minimum purchase of 50 into words. The manager may read
  // the draft but is told that approval needs a permission.
  await expect(banner).toContainText('10% off · over KSh 50.00')
  await expect(banner).toContainText('Needs approval permission')

  // The owner signs in to the same page in place of the manager, whose visit must have left the
  // draft undecided.
  await signIn(page, store, '/marketing?tab=promotions')
  await expect(
    page.getByRole('complementary', { name: 'Assistant' }).getByTitle('1 AI suggestion awaiting review'),
  ).toBeVisible()
  await banner.getByRole('button', { name: 'Approve' }).click()
  await expect(page.getByText('Approved — the item is now live.')).toBeVisible()
  await expect(banner).toBeHidden()
  await expect(page.getByRole('tabpanel')).toContainText('Ten off')
  await expect(
    page.getByRole('complementary', { name: 'Assistant' }).getByTitle('1 AI suggestion awaiting review'),
  ).toBeHidden()
})

test('drafts that say the same are decided together', async ({ page }) => {
  const store = await openStore()
  const service = connect(keys().service)
  // Positions 0 to 2 become loyalty cards and 3 and 4 standard ones. All other terms are equal, so
  // the banner should form a group of three and a group of two.
  const drafts = ['Ada', 'Ben', 'Cy', 'Dee', 'Eve'].map((issued_to, position) => ({
    id: crypto.randomUUID(),
    issued_to,
    type: position < 3 ? 'loyalty' : 'standard',
  }))
  const card = { store_id: store.id, status: 'draft', value: 2500, balance: 2500, expiry_date: '2099-01-31' }
  // The code is built from the id, so it differs from card to card although the rest is shared.
  await service
    .from('gift_cards')
    .insert(drafts.map((draft) => ({ ...card, ...draft, code: `GC-${draft.id}` })))
    .throwOnError()
  const proposal = { store_id: store.id, target_table: 'gift_cards' }
  await service
    .from('ai_action_proposals')
    .insert(drafts.map(({ id }) => ({ ...proposal, target_id: id })))
    .throwOnError()
  await signIn(page, store, '/gift-cards')
  const banner = page.getByRole('region', { name: 'AI suggestions' })
  // The names differ within the group, so they do not split it. Opening the group shows whom each
  // card is for.
  await banner.getByText('3 × KSh 2,500.00 loyalty gift card').click()
  await expect(banner).toContainText('For Ben · Until Jan 31, 2099')
  await expectAccessible(page)
  await banner.getByRole('button', { name: 'Approve all 3' }).click()
  await expect(page.getByText('3 suggestions approved.')).toBeVisible()

  // A colleague rejects one of the others meanwhile.
  await service
    .from('ai_action_proposals')
    .update({ status: 'rejected' })
    .eq('target_id', drafts[3]?.id ?? '')
    .throwOnError()
  // A press in the place of the last one would pass for its double.
  await page.waitForTimeout(500)
  // The page was loaded before the rejection, so it still counts 2. Dee's card, at position 3, is
  // the rejected one, and Eve's goes through: 1 of 2, with the reason for the other.
  await banner.getByRole('button', { name: 'Approve all 2' }).click()
  await expect(
    page.getByText('1 of 2 suggestions approved. This suggestion was already rejected.'),
  ).toBeVisible()
  // The banner must go even though one approval failed, since no draft is left to decide.
  await expect(banner).toBeHidden()
})
