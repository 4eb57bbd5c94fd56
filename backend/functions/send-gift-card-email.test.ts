/*
 * Checks who can have a gift card mailed, to whom, and what the mail says. Both tests share one
 * backend, two shops and one card. The second test changes that card and finally spends it, so it
 * has to run last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
let neighbour: Shop
let giftCardId: string | undefined

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  neighbour = await openShop(backend, 'Neighbour')
  await backend.database.query(`update stores set email = 'hello@corner.test' where id = $1`, [shop.id])
  // The slash in the code is there to test the attachment's file name, and the minimum of 80 has
  // to appear in the mail.
  const [card] = await backend.database.query<{ id: string }>(
    `insert into gift_cards (store_id, code, value, balance, minimum_purchase_amount, issued_to)
     values ($1, 'A/1', 50, 50, 80, 'nia@mail.test') returning id`,
    [shop.id],
  )
  giftCardId = card?.id
})
afterAll(() => backend.close())

/**
 * Sends a request that is valid by itself, so each test states only what it changes. `changes` is
 * spread last to win over the defaults, and just the status is returned.
 */
async function send(changes: object, caller = shop): Promise<number | undefined> {
  const { response } = await backend.client(caller.token).functions.invoke('send-gift-card-email', {
    body: {
      giftCardId,
      storeId: shop.id,
      recipientEmail: 'nia@mail.test',
      recipientName: '<b>Nia',
      emailType: 'new_gift_card',
      giftCardImagePNG: 'data:image/png;base64,iVBORw0KGgo=',
      giftCardImagePDF: 'data:application/pdf;base64,JVBERi0=',
      ...changes,
    },
  })
  return response?.status
}

test('only a card of the caller’s store is mailed, to its recipient, with a real picture', async () => {
  // The neighbour has no right to this shop, hence 403. Naming their own shop passes that check,
  // but the card is not found there, hence 404.
  expect(await send({}, neighbour)).toBe(403)
  expect(await send({ storeId: neighbour.id }, neighbour)).toBe(404)
  expect(await send({ recipientEmail: 'other@mail.test' })).toBe(403)
  // The type says PNG but the content does not begin like one, so the schema refuses it.
  expect(await send({ giftCardImagePNG: 'data:image/png;base64,TVqQ' })).toBe(400)
  // The card is still valid, so a mail saying that it expired would be wrong.
  expect(await send({ emailType: 'expired' })).toBe(409)
  // None of the five refusals may have sent anything.
  expect(backend.mails).toEqual([])

  expect(await send({})).toBe(200)
  // The list has to match in length, so exactly one mail went out. The markup in the recipient's
  // name must not survive in the HTML, and `A/1` becomes `A_1` in the file names.
  expect(backend.mails).toMatchObject([
    {
      to: 'nia@mail.test',
      replyTo: 'hello@corner.test',
      html: expect.not.stringContaining('<b>'),
      text: expect.stringMatching(/Minimum Purchase: \$80\.00[\s\S]*it can’t be used online/),
      attachments: [{ filename: 'gift-card-A_1.png' }, { filename: 'gift-card-A_1.pdf', base64: 'JVBERi0=' }],
    },
  ])
})

test('the mail names what the card doesn’t pay for, and none goes out once its uses are spent', async () => {
  const [category] = await backend.database.query<{ id: string }>(
    `insert into categories (store_id, name) values ($1, 'Books') returning id`,
    [shop.id],
  )
  const rules = { excluded_categories: [category?.id] }
  // One use is allowed and none is spent, which gives the `Uses Left: 1` expected below.
  await backend.database.query(
    `update gift_cards set usage_restrictions = $2::text::jsonb, max_redemptions = 1 where id = $1`,
    [giftCardId, JSON.stringify(rules)],
  )
  expect(await send({})).toBe(200)
  expect(backend.mails.at(-1)?.text).toMatch(/Uses Left: 1\nNot Valid For: Books/)

  // The count now equals the maximum of 1, so the request that just succeeded is refused.
  await backend.database.query('update gift_cards set redemption_count = 1 where id = $1', [giftCardId])
  expect(await send({})).toBe(409)
})
