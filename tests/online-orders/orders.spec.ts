/*
 * Follows online orders from the store's side: status changes with notes and mails, payments and
 * refunds, conversations with customers, reviews and packing. A test opens its own store and puts
 * orders, threads or reviews straight into the database, as if they came from outside, then works
 * through the page as the store. Several tests change an order behind the open page to see that a
 * stale change is refused without losing what was typed. Others hold or abort a request, because
 * what is checked is the state in between. Results are read from the page, the database, the mails
 * and a printed PDF.
 */
import { randomUUID } from 'node:crypto'
import type { Page, Route } from '@playwright/test'
import { extractText } from 'unpdf'
import {
  connect,
  expect,
  expectAccessible,
  type FreshStore,
  keys,
  mailTo,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

/**
 * Stands for whoever acts from outside the store's own pages: the customer, the payment, the
 * marketplace. What the owner does goes through the page or the store's own client.
 */
const service = () => connect(keys().service)

/**
 * Places an order of 40 for a customer whose address is made from the store's own, so that a
 * search for mail finds this test's mail. A second order in the same store needs a suffix such as
 * -2, or both would have the same number. The two then share the customer's address.
 */
async function placeOrder({ id, email }: FreshStore, number = '') {
  const { data } = await service()
    .from('online_orders')
    .insert({
      store_id: id,
      order_number: `ORD-${id.slice(0, 8)}${number}`,
      total_amount: 40,
      customer_name: 'Ada King',
      customer_email: email.replace('owner', 'ada'),
    })
    .select()
    .single()
    .throwOnError()
  return data
}

test('an order is shipped with a saved message: status mail, note and a thread that appears live', async ({
  page,
  context,
}) => {
  const store = await openStore()
  const order = await placeOrder(store)
  await signIn(page, store, '/orders')
  // A second page in the same context shares the sign-in. It is open and empty before the order
  // moves, so a thread that shows up in it later came without a reload.
  const inbox = await context.newPage()
  await inbox.goto('/ecommerce?section=messaging')
  await expect(inbox.getByText('No Conversations', { exact: true })).toBeVisible()

  await page.getByRole('tab', { name: 'Customer Updates' }).click()
  await page.getByRole('switch', { name: 'Turn on On its way' }).click()
  await expect(page.getByText('“On its way” is now on')).toBeVisible()
  await page.getByRole('tab', { name: 'Order List' }).click()
  await page.getByLabel(`Order status for ${order.order_number}`).selectOption('shipped')
  // The saved message with its blanks filled in. The same text is looked for in the note, the
  // inbox and the composer.
  const text = `Hi Ada King, ${order.order_number} has left us and is on its way to you.`
  await expect(page.getByRole('textbox', { name: 'Note' })).toHaveValue(text)
  await expect(page.getByText('Not paid yet')).toBeVisible()

  // A move that fails leaves no note behind, and keeps the text.
  await page.route('**/rpc/update_online_order', (route) => route.abort(), { times: 1 })
  await page.getByRole('button', { name: 'Save and move' }).click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  // Read after the error is on the page, so that the failed move is over. A note written ahead of
  // the move would show up here.
  expect((await store.client.from('order_status_notes').select('id')).data).toEqual([])
  await page.getByRole('button', { name: 'Save and move' }).click()
  await expect(page.getByText('Note saved and sent to the customer')).toBeVisible()
  await expect(page.getByLabel(`Order status for ${order.order_number}`)).toHaveValue('shipped')
  await expect(inbox.getByRole('button').filter({ hasText: text })).toBeVisible()
  expect((await mailTo(order.customer_email ?? '', 'has been shipped')).subject).toContain(order.order_number)

  await page.getByRole('button', { name: `View order ${order.order_number}` }).click()
  await expect(page.getByText('Sent as a message')).toBeVisible()
  // A status is saved as soon as it is chosen, so a key meant to scroll must not reach it.
  await expect(page.getByRole('dialog').getByLabel('Order status')).not.toBeFocused()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Message customer' }).click()
  await expect(page.getByPlaceholder('Type your message...')).toHaveValue(text)
  // The address must end here. An order left in it would be named again by a reload.
  await expect(page).toHaveURL(/section=messaging$/)

  // A later order goes on in the same conversation, but its mail names and opens that one.
  const laterOrder = await placeOrder(store, '-2')
  await page.goto(`/orders?order=${laterOrder.id}`)
  await page.getByRole('button', { name: 'Message customer' }).click()
  await page.getByPlaceholder('Type your message...').fill('It is ready.')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // Asks for the mail anew at every call. The subject holds the later order's number, so a mail
  // that went out under the first order isn't found.
  const newestMail = () => mailTo(laterOrder.customer_email ?? '', `Order ${laterOrder.order_number}`)
  expect((await newestMail()).text).toContain('It is ready.')
  // After the reload the thread is opened from the list and no longer from the order, and its next
  // mail must still be about the later order.
  await page.reload()
  await page.getByRole('button').filter({ hasText: 'It is ready.' }).click()
  await page.getByPlaceholder('Type your message...').fill('Until six.')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // The mail with the first message has the same subject and is already there, so a single read
  // could return that one. Polling goes on until the new text arrives.
  await expect.poll(async () => (await newestMail()).text).toContain('Until six.')
})

test('Enter on “Show this to the customer” sends nothing', async ({ page }) => {
  const store = await openStore()
  const order = await placeOrder(store)
  await signIn(page, store, `/orders?order=${order.id}`)
  await page.getByRole('button', { name: 'Add note' }).click()
  await page.getByRole('textbox', { name: 'Note' }).fill('For us only')
  const box = page.getByRole('checkbox', { name: 'Show this to the customer' })
  // The box starts out ticked. If Enter sent the form, a note for the customer would be saved, and
  // if Enter changed the box, the Space after it would tick it again. Either way the single
  // internal note expected below would be missing.
  await box.press('Enter')
  await box.press('Space')
  await expect(page.getByText('Internal only')).toBeVisible()
  await page.getByRole('button', { name: 'Save note' }).click()
  await expect(page.getByRole('dialog', { name: 'Add a note to this order' })).toBeHidden()
  const { data } = await store.client.from('order_status_notes').select('is_customer_visible').throwOnError()
  expect(data).toEqual([{ is_customer_visible: false }])
})

test('whoever sends an order is told that it was refunded', async ({ page }) => {
  const store = await openStore()
  const order = await placeOrder(store)
  await service()
    .from('online_orders')
    .update({ payment_status: 'refunded', order_status: 'confirmed' })
    .eq('id', order.id)
    .throwOnError()
  // Signing in comes after the update, so the page loads the order as refunded and can warn before
  // anything is saved.
  await signIn(page, store, '/orders')
  await page.getByLabel(`Order status for ${order.order_number}`).selectOption('shipped')
  await expect(page.getByText('This order was refunded.')).toBeVisible()
})

test('a store is told to send nothing before the marketplace has the payment', async ({ page }) => {
  const store = await openStore()
  const order = await placeOrder(store)
  // Being part of a marketplace order group is what changes the warning: the customer pays the
  // marketplace, not this store.
  const group = await service()
    .from('marketplace_order_groups')
    .insert({ group_number: order.order_number })
    .select('id')
    .single()
    .throwOnError()
  await service()
    .from('online_orders')
    .update({ marketplace_order_group_id: group.data.id })
    .eq('id', order.id)
    .throwOnError()
  await signIn(page, store, '/orders')
  await page.getByLabel(`Order status for ${order.order_number}`).selectOption('processing')
  await expect(page.getByText('Not paid yet. The customer pays the marketplace')).toBeVisible()
})

test('a note outlives the refusal of an order that was paid meanwhile', async ({ page }) => {
  const store = await openStore()
  const order = await placeOrder(store)
  await signIn(page, store, '/orders')
  const status = page.getByLabel(`Order status for ${order.order_number}`)
  await status.selectOption('confirmed')
  await page.getByRole('textbox', { name: 'Note' }).fill('Packing it now')
  // Changes the payment behind the open page, which still shows the order as it was. The first
  // save is therefore refused, and the second goes through with the same note.
  await service().from('online_orders').update({ payment_status: 'paid' }).eq('id', order.id).throwOnError()
  await page.getByRole('button', { name: 'Save and move' }).click()
  await expect(page.getByText(/its payment paid/)).toBeVisible()
  await page.getByRole('button', { name: 'Save and move' }).click()
  await expect(page.getByText('Note saved and sent to the customer')).toBeVisible()
  await expect(status).toHaveValue('confirmed')

  await status.selectOption('pending')
  await expect(page.getByText('This is added to the order the customer sees.')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()

  // Trying again doesn't ship what was cancelled.
  await status.selectOption('shipped')
  await page.getByRole('textbox', { name: 'Note' }).fill('On its way')
  await service()
    .from('online_orders')
    .update({ order_status: 'cancelled' })
    .eq('id', order.id)
    .throwOnError()
  // Both tries must be refused. For the payment above, trying again was enough, because that
  // change didn't stand in the way of the move. A cancelled order must not be shipped just because
  // the page has learnt of it after the first refusal.
  for (const _ of ['first', 'second']) {
    // Waiting starts before the click, so that a quick response isn't missed.
    const refused = page.waitForResponse('**/rpc/update_online_order')
    await page.getByRole('button', { name: 'Save and move' }).click()
    expect((await refused).ok()).toBe(false)
  }
})

test('a key that moves through a list of statuses opens it, and leaves the order as it is', async ({
  page,
}) => {
  const store = await openStore()
  const order = await placeOrder(store)
  await signIn(page, store, '/orders')
  // On some systems an arrow key on a closed list picks the next entry straight away, which would
  // save a new payment status here. It has to open the list, and Escape has to close it without a
  // choice.
  await page.getByLabel(`Payment status for ${order.order_number}`).press('ArrowDown')
  await page.keyboard.press('Escape')
  const status = page.getByLabel(`Order status for ${order.order_number}`)
  // A real change follows, so that the database is read after a full round trip. A payment change
  // sent by the arrow key would have gone out before it.
  await status.selectOption('confirmed')
  await page.getByRole('button', { name: 'Move without a note' }).click()
  await expect(status).toHaveValue('confirmed')
  const { data } = await service().from('online_orders').select('payment_status').eq('id', order.id).single()
  expect(data).toEqual({ payment_status: order.payment_status })
})

test("the refusal of one order's change leaves the note to another customer alone", async ({ page }) => {
  const store = await openStore()
  const order = await placeOrder(store)
  const other = await placeOrder(store, '-2')
  await signIn(page, store, '/orders')
  // Exact, because this number is also the beginning of the other order's, which ends in -2. A
  // loose match would find both lists.
  const payment = page.getByLabel(`Payment status for ${order.order_number}`, { exact: true })
  // The page must have loaded the order before the update below, or it would know the new status
  // and nothing would be refused.
  await expect(payment).toBeVisible()
  await service()
    .from('online_orders')
    .update({ order_status: 'confirmed' })
    .eq('id', order.id)
    .throwOnError()
  // Hands the first request to the test instead of letting it through. It stays on hold until
  // continue is called, which leaves time to begin the note for the other order. The second save
  // isn't caught, because the route works once.
  const heldRequest = new Promise<Route>((hold) =>
    page.route('**/rpc/update_online_order', hold, { times: 1 }),
  )
  await payment.selectOption('paid')
  await page.getByRole('button', { name: 'Mark as paid' }).click()
  const change = await heldRequest
  await page.getByLabel(`Order status for ${other.order_number}`).selectOption('shipped')
  await page.getByRole('textbox', { name: 'Note' }).fill('On its way')
  // The refusal now arrives while the form of the other order is open. That form must keep its
  // text and still save to its own order.
  await change.continue()
  await expect(page.getByText(/it is now confirmed/)).toBeVisible()
  await page.getByRole('button', { name: 'Save and move' }).click()
  await expect(page.getByText('Note saved and sent to the customer')).toBeVisible()
  await expect(page.getByLabel(`Order status for ${other.order_number}`)).toHaveValue('shipped')
})

test('a partial refund asks for its amount, and the order says what is still to be sent', async ({
  page,
}) => {
  const store = await openStore()
  const { id, order_number } = await placeOrder(store)
  // The order needs a payment method and reference, since the refund is later described by the
  // provider and shows T-1.
  await service()
    .from('online_orders')
    .update({ payment_method: 'paystack', payment_reference: 'T-1' })
    .eq('id', id)
    .throwOnError()
  await signIn(page, store, '/orders')
  const payment = page.getByLabel(`Payment status for ${order_number}`, { exact: true })
  await payment.selectOption('paid')
  await page.getByRole('button', { name: 'Mark as paid' }).click()
  await expect(payment).toHaveValue('paid')
  await payment.selectOption('partially_refunded')
  const form = page.getByRole('dialog', { name: `Refund part of ${order_number}` })
  // Sent without an amount first. The form must refuse that and stay open for the real figure.
  await form.getByRole('button', { name: 'Refund', exact: true }).click()
  await expect(form.getByText('Enter an amount above 0')).toBeVisible()
  await form.getByLabel('Amount to refund').fill('12.5')
  await expectAccessible(page)
  await form.getByRole('button', { name: 'Refund', exact: true }).click()

  const detail = page.getByRole('dialog', { name: order_number })
  // 12.5 as typed is shown as 12.50. Recording the refund doesn't send the money, so the order
  // keeps saying so until somebody marks it as sent.
  await expect(detail.getByText(/12\.50 still has to be sent to the customer/)).toBeVisible()
  await expect(detail.getByText('T-1')).toBeVisible()
  await detail.getByRole('button', { name: 'Mark as sent' }).click()
  await expect(detail.getByText(/12\.50 sent back through Paystack/)).toBeVisible()
  await expect(payment).toHaveValue('partially_refunded')

  // So does a return of its goods.
  const owner = { store_id: store.id, online_order_id: id }
  const processed = {
    return_number: 'RET-00001',
    status: 'processed',
    processed_at: new Date().toISOString(),
  }
  // The return comes first because the refund refers to its id. Both go straight into the
  // database, so the page has to be loaded again to show them.
  const returned = await service()
    .from('returns')
    .insert({ ...owner, ...processed })
    .select('id')
    .single()
    .throwOnError()
  await service()
    .from('refunds')
    .insert({ store_id: store.id, return_id: returned.data.id, amount: 7, provider: 'cash' })
    .throwOnError()
  await page.goto(`/orders?order=${id}`)
  // The 7.00 of the return is tracked apart from the 12.50, which was settled above.
  await expect(detail.getByText(/7\.00 still has to be sent/)).toBeVisible()
  // The list behind it says so too.
  await expect(page.getByText('Refund to send')).toBeVisible()
  await expectAccessible(page)
  await detail.getByRole('button', { name: 'Sent by transfer' }).click()
  await expect(detail.getByText(/7\.00 sent by transfer/)).toBeVisible()
  // Marking the refund as sent must also clear the hint in the list behind the dialog.
  await expect(page.getByText('Refund to send')).toHaveCount(0)
})

test('who refunds what the platform’s account took is told beforehand to hand out no money', async ({
  page,
}) => {
  const store = await openStore()
  const { id, order_number } = await placeOrder(store)
  const paid = { payment_status: 'paid', paid_at: new Date().toISOString(), paid_to_platform: true }
  await service().from('online_orders').update(paid).eq('id', id).throwOnError()
  await signIn(page, store, '/orders')
  const payment = page.getByLabel(`Payment status for ${order_number}`, { exact: true })
  // A partial refund asks for an amount in a dialog, a full one asks for consent in an
  // alertdialog. Cancelling leaves the order paid, so the second choice starts from the same
  // state. The const assertion keeps the roles as literal types, which getByRole requires.
  for (const [status, role] of [
    ['partially_refunded', 'dialog'],
    ['refunded', 'alertdialog'],
  ] as const) {
    await payment.selectOption(status)
    await expect(page.getByRole(role)).toContainText('pay nothing out yourself')
    await page.getByRole(role).getByRole('button', { name: 'Cancel' }).click()
  }
})

test('cancelling a shipped, partially refunded order says what becomes of the payment and the goods', async ({
  page,
}) => {
  const store = await openStore()
  const { id, order_number } = await placeOrder(store)
  const refund = { payment_status: 'partially_refunded', paid_at: new Date().toISOString() }
  // Shipped and partly refunded at once, so that the question has to speak of both: the rest of
  // the payment, and goods that may not come back.
  const sent = { ...refund, order_status: 'shipped' }
  await service().from('online_orders').update(sent).eq('id', id).throwOnError()
  await signIn(page, store, '/orders')
  await page.getByLabel(`Order status for ${order_number}`).selectOption('cancelled')
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('Their payment is not refunded by this.')
  await expect(question).toContainText('take off again what doesn’t come back')
})

test('an order asks before it closes over unsaved details', async ({ page }) => {
  const store = await openStore()
  const order = await placeOrder(store)
  const field = {
    entity_type: 'online_orders',
    field_name: 'gate',
    field_label: 'Gate code',
    field_type: 'text',
  }
  // The field has to be defined before the page loads, so that the dialog offers it.
  await service()
    .from('custom_field_definitions')
    .insert({ ...field, store_id: store.id, owner_scope: 'store' })
    .throwOnError()
  await signIn(page, store, `/orders?order=${order.id}`)
  const dialog = page.getByRole('dialog', { name: order.order_number })
  const question = page.getByRole('alertdialog')
  await dialog.getByLabel('Gate code').fill('4711')
  // Tries two ways out, by key and by button. Cancel must keep the dialog open and the entry
  // unsaved, or the second way would have nothing to ask about.
  for (const leave of ['Escape', 'Message customer']) {
    await (leave === 'Escape'
      ? page.keyboard.press(leave)
      : dialog.getByRole('button', { name: leave }).click())
    await expect(question).toContainText('Your changes to the additional details will be lost.')
    await question.getByRole('button', { name: 'Cancel' }).click()
  }
  await dialog.getByRole('button', { name: 'Save details' }).click()
  await expect(dialog.getByText('Saved', { exact: true })).toBeVisible()
  // Once the details are saved, the same key closes the dialog without a question.
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
})

test('the bell opens the order and the thread that it names, and the conversation goes on live', async ({
  page,
}) => {
  const store = await openStore()
  const order = await placeOrder(store)
  const { data: thread } = await service()
    .from('ecommerce_message_threads')
    .insert({ store_id: store.id, customer_name: 'Bo', subject: 'Sizes' })
    .select()
    .single()
    .throwOnError()
  // Writes into the thread as the customer would, past the page. It is used once before the page
  // is open, for the bell, and once with the conversation open, to see the message arrive live.
  const customerWrites = (message_content: string) =>
    service()
      .from('ecommerce_messages')
      .insert({ store_id: store.id, thread_id: thread.id, sender_type: 'customer', message_content })
      .throwOnError()
  await customerWrites('Do you have a 42?')
  await signIn(page, store, '/orders')
  const follow = async (title: RegExp) => {
    await page.getByRole('button', { name: /^Notifications/ }).click()
    await page.getByRole('dialog').getByText(title).first().click()
  }

  await follow(/^New order$/)
  await expect(page.getByRole('dialog', { name: order.order_number })).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).last().click()
  // Closing the dialog must take the order out of the address, or going back to it would open the
  // order again.
  await expect(page).toHaveURL(/orders$/)

  await follow(/message/i)
  const messages = page.getByRole('log', { name: 'Messages' })
  await expect(messages).toContainText('Do you have a 42?')
  await page.getByPlaceholder('Type your message...').fill('We do.')
  await page.keyboard.press('Enter')
  // Counts instead of merely looking, so that a sent message that is shown twice fails.
  await expect(messages.getByText('We do.')).toHaveCount(1)
  await customerWrites('Lovely.')
  await expect(messages).toContainText('Lovely.')
  await expectAccessible(page)

  // The long answer fills the log, and the short one after it is the message edited next, at the
  // very bottom.
  for (const text of ['A\n\nlong\n\nanswer\n\nindeed.', 'Bye']) {
    await page.getByPlaceholder('Type your message...').fill(text)
    await page.keyboard.press('Enter')
    await expect(messages).toContainText(text)
  }
  await page.getByRole('button', { name: 'Edit message' }).last().click()
  // The editor is taller than the message it replaces. Its button must be wholly in view, not cut
  // off below the edge of the log.
  await expect(page.getByRole('button', { name: 'Save' })).toBeInViewport({ ratio: 1 })
  await expect(page.getByRole('textbox', { name: 'Edit message' })).toHaveAccessibleDescription(/isn’t sent/)
  await page.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('button', { name: 'Conversation actions' }).click()
  // This was the store's one conversation, so archiving it must empty both the list and the pane
  // beside it.
  await page.getByRole('menuitem', { name: 'Archive' }).click()
  await expect(page.getByText('Select a Conversation')).toBeVisible()
  await expect(page.getByText('No Conversations', { exact: true })).toBeVisible()
})

/**
 * Gives a new store one thread and leaves the page with it open. The word boundaries and the
 * capital matter: a plain string would match those two letters inside other button names, in
 * either case.
 */
async function openConversation(page: Page) {
  const store = await openStore()
  await service()
    .from('ecommerce_message_threads')
    .insert({ store_id: store.id, customer_name: 'Bo' })
    .throwOnError()
  await signIn(page, store, '/ecommerce?section=messaging')
  await page.getByRole('button', { name: /\bBo\b/ }).click()
}

test("the assistant's floating button leaves Send uncovered", async ({ page }) => {
  await openConversation(page)
  const launcher = page.getByRole('complementary', { name: 'Assistant' })
  const send = page.getByRole('button', { name: 'Send' })
  const [sendBox, launcherBox] = [await send.boundingBox(), await launcher.boundingBox()]
  // The launcher must begin where Send ends or further right: with Send at 900 and 80 wide, at 980
  // or more. If Send has no box, its width becomes NaN, and the comparison fails instead of
  // passing by accident.
  expect(launcherBox?.x).toBeGreaterThanOrEqual((sendBox?.x ?? 0) + (sendBox?.width ?? Number.NaN))
  // A phone's top bar opens the assistant.
  await page.setViewportSize({ width: 390, height: 844 })
  await expect(launcher).toBeHidden()
  await expect(page.getByRole('button', { name: 'Ask Zov' })).toBeVisible()
})

test('on a phone an order is marked as paid in cash and moved on from its details', async ({ page }) => {
  const store = await openStore()
  const { id, order_number } = await placeOrder(store)
  // Set before signing in, so that the page is laid out for a phone from the start.
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, store, `/orders?order=${id}`)
  const detail = page.getByRole('dialog', { name: order_number })
  await detail.getByLabel('Payment', { exact: true }).selectOption('paid')
  const question = page.getByRole('dialog', { name: `Mark ${order_number} as paid?` })
  await expectAccessible(page)
  await question.getByLabel('Method').selectOption('Cash')
  await question.getByRole('button', { name: 'Mark as paid' }).click()
  await expect(detail.getByLabel('Payment', { exact: true })).toHaveValue('paid')
  await expect(detail.getByText('Cash', { exact: true })).toBeVisible()
  // The details must still be usable after the payment was saved, and the new status is read back
  // from the same dialog.
  await detail.getByLabel('Order status').selectOption('processing')
  await page.getByRole('button', { name: 'Move without a note' }).click()
  await expect(detail.getByLabel('Order status')).toHaveValue('processing')
})

test.describe('on a touch screen', () => {
  // Touch and mobile mode belong to the browser context, so they are set for a group of tests.
  // Resizing a page, as above, wouldn't make it a touch screen.
  test.use({ hasTouch: true, isMobile: true, viewport: { width: 390, height: 844 } })

  test('Enter begins a new line of a message instead of mailing its first one', async ({ page }) => {
    await openConversation(page)
    const composer = page.getByPlaceholder('Type your message...')
    await composer.fill('Dear Bo,')
    await composer.press('Enter')
    await composer.pressSequentially('your roses are ready.', { delay: 90 })
    // This is where the line break itself is checked. The comparison with the log below treats a
    // break like a space.
    await expect(composer).toHaveValue('Dear Bo,\nyour roses are ready.')
    await page.getByRole('button', { name: 'Send' }).click()
    await expect(page.getByRole('log', { name: 'Messages' })).toContainText('Dear Bo,\nyour roses are ready.')
  })
})

test('a reply begun in one conversation survives a look into another, or another page', async ({ page }) => {
  const store = await openStore()
  // Chosen here instead of by the database, because a message is added to this thread further
  // down.
  const bo = randomUUID()
  await service()
    .from('ecommerce_message_threads')
    .insert([
      { id: bo, store_id: store.id, customer_name: 'Bo' },
      { id: randomUUID(), store_id: store.id, customer_name: 'Cy' },
    ])
    .throwOnError()
  // The page's timers must run on this clock from the start, so it is installed before the first
  // load. Otherwise the jump of one minute below would have no effect on them.
  await page.clock.install()
  await signIn(page, store, '/ecommerce?section=messaging')
  const composer = page.getByPlaceholder('Type your message...')
  await page.getByRole('button', { name: /\bBo\b/ }).click()
  await composer.fill('We have your size')
  await page.getByRole('button', { name: /\bCy\b/ }).click()
  // A draft belongs to its conversation: it must not show up in the other one, and must be back on
  // return.
  await expect(composer).toHaveValue('')
  await page.getByRole('button', { name: /\bBo\b/ }).click()
  await expect(composer).toHaveValue('We have your size')

  await page.getByRole('button', { name: /\bCy\b/ }).click()
  // The message arrives while the other conversation is open, so following the bell has to switch
  // threads and bring the draft back with it.
  await service()
    .from('ecommerce_messages')
    .insert({ store_id: store.id, thread_id: bo, sender_type: 'customer', message_content: 'Well?' })
    .throwOnError()
  // The bell looks for news once a minute.
  await page.clock.fastForward('01:00')
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page
    .getByRole('dialog')
    .getByText(/message/i)
    .first()
    .click()
  await expect(page.getByRole('log', { name: 'Messages' })).toContainText('Well?')
  await expect(composer).toHaveValue('We have your size')

  await page.getByRole('link', { name: 'Dashboard' }).first().click()
  await expect(composer).toBeHidden()
  await page.goBack()
  await page.getByRole('button', { name: /\bBo\b/ }).click()
  await expect(composer).toHaveValue('We have your size')

  // Its late answer leaves the conversation that was opened since where it is.
  let answer = () => {}
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve
  })
  await page.route(/ecommerce_messages/, async (route) => {
    // Holds back the sending of a message but not the reading, so the conversations can still be
    // opened meanwhile.
    if (route.request().method() === 'POST') await isAnswered
    await route.continue()
  })
  await composer.press('Enter')
  await page.getByRole('button', { name: /\bCy\b/ }).click()
  await page.getByRole('button', { name: /\bBo\b/ }).click()
  // The text was sent, though its answer is still out, so it must not come back as a draft.
  await expect(composer).toHaveValue('')
  await page.getByRole('button', { name: /\bCy\b/ }).click()
  await composer.fill('Your refund is on its way')
  // Set up before the release, so that the response can't slip by. By then the other conversation
  // is open and has a draft of its own.
  const response = page.waitForResponse(
    (one) => one.request().method() === 'POST' && /_messages/.test(one.url()),
  )
  answer()
  await response
  await expect(page.getByRole('button', { name: /\bBo\b/ })).toContainText('We have your size')
  // The late answer may update the list, but it must neither clear this composer nor switch the
  // conversation.
  await expect(composer).toHaveValue('Your refund is on its way')
})

test('a review is rejected with a reason', async ({ page }) => {
  const store = await openStore()
  await service()
    .from('product_reviews')
    .insert({ store_id: store.id, rating: 1, title: 'Buy watches' })
    .throwOnError()
  await signIn(page, store, '/ecommerce?section=reviews')
  await page.getByText('Buy watches').click()
  await page.getByRole('button', { name: 'Reject', exact: true }).click()
  await page.getByLabel('Reason for rejection (optional)').fill('Spam')
  await page.getByRole('button', { name: 'Confirm reject' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.getByRole('tab', { name: 'Rejected' }).click()
  // Opened again from the list of rejected reviews, so the reason shown was stored and isn't just
  // left over in the form.
  await page.getByText('Buy watches').click()
  await expect(page.getByRole('dialog')).toContainText('Spam')

  await page.getByRole('button', { name: 'Approve', exact: true }).click()
  await expect(page.getByText('Review approved')).toBeVisible()
  // It is about no single product, so no page shows it.
  await expect(page.getByText('visible publicly')).toBeHidden()
})

test('whoever packs an order sees the unit that it has by now, and prints all of its lines', async ({
  page,
}) => {
  const store = await openStore()
  const { client, id } = store
  const names = Array.from({ length: 20 }, (_, at) => `Tea ${at + 1}`)
  // The phone is sold by unit and has two of them, so there is another one to turn to when the
  // first is sold. The 20 teas make the order long enough to test that the print isn't cut off.
  const goods = await shelve(store, [
    { name: 'Phone', price: 90, units: ['IMEI-1', 'IMEI-2'] },
    ...names.map((name) => ({ name, price: 5 })),
  ])
  const order = await placeOrder(store)
  const lines = ['Phone', ...names].map((name) => ({
    store_id: id,
    order_id: order.id,
    product_id: goods(name).product,
    variant_id: goods(name).variant,
    product_name: name,
    quantity: 1,
    unit_price: 5,
    total_price: 5,
  }))
  await service().from('online_order_items').insert(lines).throwOnError()
  const changes = { payment_status: 'paid' }
  await client
    .rpc('update_online_order', { p_store_id: id, p_order_id: order.id, p_changes: changes })
    .throwOnError()
  await signIn(page, store, '/orders')
  // It comes some seconds after the page, which is then hidden from screen readers part by part.
  await expect(page.getByRole('region', { name: 'Notices' })).toBeAttached()
  await page.getByRole('button', { name: `View order ${order.order_number}` }).click()
  const phone = page.getByRole('dialog').getByRole('row', { name: 'Phone' })
  await expect(phone).toContainText('IMEI-1')

  // Sells the very unit that the open order shows. The row has to change to the second one without
  // a reload, or the packer would look for a phone that is gone.
  const items = [{ variant_id: goods('Phone').variant, quantity: 1, scanned_barcodes: ['IMEI-1'] }]
  await client
    .rpc('create_pos_sale', { p_store_id: id, p_payload: { items, total: 90, payment_method: 'cash' } })
    .throwOnError()
  await expect(phone).toContainText('IMEI-2')

  // Prints with the dialog open, and merges the pages so that a line counts wherever it lands.
  const { text } = await extractText(new Uint8Array(await page.pdf()), { mergePages: true })
  // Tea 1 is also found inside Tea 10, so the higher numbers are the stricter test: Tea 20 is
  // missing if the end of the list is cut off.
  for (const name of names) expect(text).toContain(name)
  // Splitting gives two pieces when the number occurs exactly once. A third piece would mean that
  // the list behind the dialog was printed too.
  expect(text.split(order.order_number)).toHaveLength(2)
})
