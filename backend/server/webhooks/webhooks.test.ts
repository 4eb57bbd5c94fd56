import { createHmac } from 'node:crypto'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { probeEndpoints, pruneEvents } from './webhooks.jobs.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())

async function subscribe(events = ['product.created']) {
  const shop = await openShop(backend, 'Hooks')
  const receiver = await openStandIn()
  const client = backend.client(shop.token)
  const admin = (body: object, token = shop.token) =>
    backend.client(token).functions.invoke('webhooks-admin', { body: { store_id: shop.id, ...body } })
  const { endpoint } = (await admin({ action: 'create', url: receiver.httpsUrl, events })).data
  onTestFinished(async () => {
    // The queue belongs to the shared backend: a retry left waiting could come due when a later
    // test moves the clock, with its receiver already closed.
    await backend.database.query('delete from app.jobs')
    await receiver.close()
  })
  const addProduct = async (name: string) => {
    const product = {
      p_store_id: shop.id,
      p_product: { name },
      p_variants: [{ sku: name, price: 5, stock: 1 }],
    }
    await client.rpc('create_product_with_variants', product).throwOnError()
    await runJobs(backend)
  }
  const state = async () =>
    (await client.from('webhook_endpoints').select('enabled, consecutive_failures, disabled_reason').single())
      .data
  const attempts = async () =>
    (await client.from('webhook_deliveries').select('*').order('attempted_at').throwOnError()).data
  return { shop, client, receiver, endpoint, admin, addProduct, state, attempts }
}

/**
 * The longest wait between tries is 24 hours, so a round of 25 lets a waiting event be tried once
 * more, whichever wait it is in. Twelve rounds use up the twelve retries, and the thirteenth shows
 * that nothing follows.
 */
async function waitOutRetries() {
  for (let retry = 0; retry < 13; retry++) {
    await moveClock(backend, '25 hours')
    await runJobs(backend)
  }
}

test('a new product reaches the receiver, signed with a secret that only the vault keeps', async () => {
  const { client, shop, receiver, endpoint, addProduct, attempts } = await subscribe()
  await client.from('customers').insert({ store_id: shop.id, name: 'Not subscribed' }).throwOnError()
  await addProduct('Café')

  expect(receiver.requests).toHaveLength(1)
  const [request] = receiver.requests
  const [, timestamp, signature] = request?.headers['x-brellix-signature']?.match(/^t=(\d+),v1=(\w+)$/) ?? []
  // The signature covers the body exactly as received. Parsing it and writing it out again could
  // change its spacing and with that the digest.
  expect(signature).toBe(
    createHmac('sha256', endpoint.signing_secret).update(`${timestamp}.${request?.text}`).digest('hex'),
  )
  expect(request?.json).toMatchObject({ type: 'product.created', store_id: shop.id, data: { name: 'Café' } })
  expect(await attempts()).toMatchObject([{ attempt_number: 1, status_code: 200, success: true }])
  expect((await client.from('webhook_events').select('type')).data).toContainEqual({
    type: 'customer.created',
  })
  const kept = await backend.database.query(
    'select e::text from webhook_endpoints e union all select secret from app.secrets union all select a::text from audit_log a',
  )
  expect(JSON.stringify(kept)).not.toContain(endpoint.signing_secret)
})

test('a failing receiver is retried, then switched off, and gets what it missed once it is on again', async () => {
  const { client, endpoint, receiver, addProduct, state, attempts } = await subscribe()
  receiver.failNext('drop')
  // With the dropped connection, these cover the first attempt and its twelve retries. The
  // thirteenth failure finds no wait left in `RETRY_MINUTES`, and 13 in a row is over the limit of
  // 12, so the endpoint is switched off.
  receiver.failNext('down', 12)
  await addProduct('Tea')
  expect(await state()).toMatchObject({ enabled: true, consecutive_failures: 1 })
  await waitOutRetries()
  expect((await attempts()).map((row) => [row.attempt_number, row.status_code])).toEqual([
    [1, null],
    ...Array.from({ length: 12 }, (_, index) => [index + 2, 503]),
  ])
  expect(await state()).toMatchObject({
    enabled: false,
    disabled_reason: expect.stringContaining('13 failed'),
  })
  await addProduct('Milk')
  expect(receiver.requests).toHaveLength(13)
  expect(backend.mails.at(-1)).toMatchObject({ subject: expect.stringContaining('gets no more events') })

  const rearmed = { enabled: true, consecutive_failures: 0, disabled_reason: null, disabled_at: null }
  await client.from('webhook_endpoints').update(rearmed).eq('id', endpoint.id).throwOnError()
  await runJobs(backend)
  expect(receiver.requests.slice(13).map(({ json }) => Object(json).data.name)).toEqual(['Tea', 'Milk'])
  // Switched off by hand this time, not for its failures, so switching it on again starts no
  // catch-up: Salt isn't sent and the count stays at 13 + 2.
  await client.from('webhook_endpoints').update({ enabled: false }).eq('id', endpoint.id).throwOnError()
  await addProduct('Salt')
  await client.from('webhook_endpoints').update(rearmed).eq('id', endpoint.id).throwOnError()
  await runJobs(backend)
  expect(receiver.requests).toHaveLength(15)
})

test('an endpoint that was deleted while its receiver was down is not reported as failing', async () => {
  const { client, endpoint, receiver, addProduct } = await subscribe()
  receiver.failNext('down', 13)
  await addProduct('Tea')
  const deleted_at = new Date().toISOString()
  // Deletion doesn't stop the tries already under way, hence the 13 requests, but the last step
  // disables and reports only an endpoint that isn't deleted.
  await client.from('webhook_endpoints').update({ deleted_at }).eq('id', endpoint.id).throwOnError()
  const mailCount = backend.mails.length
  await waitOutRetries()
  expect(receiver.requests).toHaveLength(13)
  expect(backend.mails.slice(mailCount)).toEqual([])
})

test('a short outage of a busy store loses nothing and disables nothing', async () => {
  const { receiver, addProduct, state, attempts } = await subscribe(['*'])
  receiver.failNext('down', 10)
  for (let number = 0; number < 10; number++) await addProduct(`Tea ${number}`)
  // That makes ten failures in a row, yet each event has failed just once. Disabling is considered
  // only when an event has no retry left; here the first retries get through and reset the count.
  await waitOutRetries()
  expect((await attempts()).filter(({ success }) => success)).toHaveLength(10)
  expect(await state()).toMatchObject({ enabled: true, consecutive_failures: 0 })
})

test('what a receiver missed arrives as soon as it accepts something again', async () => {
  const { receiver, addProduct } = await subscribe()
  receiver.failNext('down', 8)
  await addProduct('Tea')
  await addProduct('Milk')
  // Two products, tried at once and after each of these waits, make the 8 failures. Their next
  // wait is 120 minutes, so Salt's success can bring both forward: only tries more than an hour
  // away are moved.
  for (const wait of ['2 minutes', '6 minutes', '31 minutes']) {
    await moveClock(backend, wait)
    await runJobs(backend)
  }
  await addProduct('Salt')
  expect(receiver.requests.slice(8).map(({ json }) => Object(json).data.name)).toEqual([
    'Salt',
    'Tea',
    'Milk',
  ])
})

test('a quiet store’s receiver is asked every hour whether it is back', async () => {
  const { receiver, addProduct, attempts, state } = await subscribe()
  receiver.failNext('down', 7)
  await addProduct('Tea')
  // Tea is tried at once and after each wait, five failures in all, and its next try is six hours
  // off. Two of the seven failures are left for the probes.
  for (const wait of ['2 minutes', '6 minutes', '31 minutes', '3 hours']) {
    await moveClock(backend, wait)
    await runJobs(backend)
  }
  const successes: boolean[][] = []
  for (const _ of [1, 2, 3, 4]) {
    await moveClock(backend, '1 hour')
    await runJobs(backend, { schedules: [probeEndpoints] })
    successes.push((await attempts()).slice(5).map(({ success }) => success))
  }
  // The third probe gets through. The fourth round adds nothing: the success has reset the failure
  // count, and Tea's own retry finds the event delivered.
  const untilBack = [false, false, true]
  expect(successes).toEqual([[false], [false, false], untilBack, untilBack])
  expect(await state()).toMatchObject({ enabled: true, consecutive_failures: 0 })
})

test('an event that its receiver never accepts is given up, however often others get through', async () => {
  const { receiver, addProduct, attempts } = await subscribe()
  receiver.failNext('down', 16)
  for (const name of ['Tea', 'Milk', 'Salt', 'Rice']) await addProduct(name)
  for (const wait of ['2 minutes', '6 minutes', '31 minutes']) {
    await moveClock(backend, wait)
    await runJobs(backend)
  }
  for (const name of ['Oats', 'Figs', 'Dates']) {
    receiver.failNext(Response.json({}))
    receiver.failNext('down', 4)
    await addProduct(name)
  }
  // Four products tried four times each make 16. The success of Oats brings them forward for 4
  // more attempts, which fail. They date from before that success, so Figs and Dates don't bring
  // them forward again; the three later products add one attempt each.
  expect(await attempts()).toHaveLength(16 + 4 + 3)
})

test('a manual retry ends the automatic ones, and a test event stays out of the live log', async () => {
  const { client, receiver, endpoint, admin, addProduct, attempts } = await subscribe()
  receiver.failNext('down')
  await addProduct('Tea')
  // Records a success outside the job, so the retry still queued finds the event delivered and
  // posts nothing.
  await admin({ action: 'retry', event_id: (await attempts())[0]?.event_id })
  await waitOutRetries()
  expect((await attempts()).map(({ success }) => success)).toEqual([false, true])

  const { data } = await admin({ action: 'test', endpoint_id: endpoint.id, event_type: 'order.paid' })
  expect(data).toMatchObject({ status_code: 200, response_body: '{}' })
  const event = await client.from('webhook_events').select('environment').eq('id', data.event_id).single()
  expect(event.data).toEqual({ environment: 'test' })
})

test('refuses cashiers, other stores and addresses inside the network', async () => {
  const { shop, client, receiver, endpoint, admin, addProduct, attempts } = await subscribe()
  const rival = await openShop(backend, 'Rival')
  const send = { action: 'test', endpoint_id: endpoint.id, event_type: 'order.paid' }
  // In order: the role, the store, the address and the empty list of events. The rival gets 404,
  // since the endpoint is looked up within the caller's own store.
  const refusals = [
    await admin(send, await addEmployee(backend, shop, 'cashier')),
    await admin({ ...send, store_id: rival.id }, rival.token),
    await admin({ action: 'create', url: 'https://10.0.0.1', events: ['*'] }),
    await admin({ action: 'create', url: receiver.httpsUrl, events: [] }),
  ]
  expect(refusals.map(({ error }) => error?.context.status)).toEqual([403, 404, 400, 400])

  const move = (url: string) => client.from('webhook_endpoints').update({ url }).eq('id', endpoint.id)
  expect((await move('javascript:alert(1)')).error?.message).toContain('HTTPS')
  // The table takes this address; it is refused only when the event is posted, and `deliver` keeps
  // the refusal as a failed attempt.
  await move('https://10.0.0.1').throwOnError()
  await addProduct('Tea')
  expect(await attempts()).toMatchObject([{ response_body: 'The address must be on the public internet.' }])
})

test('events and their deliveries go after a month, the oldest first', async () => {
  const { addProduct, attempts } = await subscribe()
  await addProduct('Old')
  await moveClock(backend, '20 days')
  await addProduct('New')
  // Old is now 35 days old and New 15, on either side of the limit of 30. The count below is of
  // deliveries, which go with their event's row.
  await moveClock(backend, '15 days')
  const kept = async () => (await attempts())?.length
  expect(await kept()).toBe(2)
  await runJobs(backend, { schedules: [pruneEvents] })
  expect(await kept()).toBe(1)
})
