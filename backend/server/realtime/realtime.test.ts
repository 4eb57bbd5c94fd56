/*
 * Runs the realtime endpoint on a real HTTP server and drives it mostly with the Supabase client,
 * so that the wire protocol is tested along with the rules. One backend, one server and two shops
 * are set up once and shared, and rows stay in the database from test to test; only the clients
 * are closed after each. Where the client library would hide what matters, such as a paused reader
 * or a refused upgrade, the tests speak through a bare WebSocket or TCP socket. Most expectations
 * poll, because notifications arrive some time after the write that causes them.
 */
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import { type AddressInfo, createConnection } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { createClient, type RealtimeChannel, type SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import ws from 'ws'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { addEmployee, openShop, type Shop, sessionToken } from '../../testing/shops.ts'
import { attachRealtime } from './attach.ts'

let backend: TestBackend
let server: Server
let address: string
let stop: () => Promise<void>
let shop: Shop
let rival: Shop
const clients: SupabaseClient[] = []
/** Tells the endpoint that the database was out of reach. */
let endOutage: (() => void) | undefined

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  // The column grant leaves out `secret` and the policy shows a row only to members of its store;
  // the row change tests depend on both. Without the call to `app.announces`, subscriptions to
  // this table would be refused.
  await backend.database.script(`
    create table notes (id uuid primary key default gen_random_uuid(), store_id uuid, body text, secret text, amount numeric, extra jsonb);
    alter table notes enable row level security;
    grant select (id, store_id, body, amount, extra) on notes to authenticated;
    create policy members on notes to authenticated using (store_id = any ((select app.stores())::uuid[]));
    select app.announces('notes');`)
  server = createServer(getRequestListener((request) => backend.fetch(request)))
  // The spy has to be in place before the endpoint attaches, since that is when it starts to
  // listen. It still calls the real method and merely records the arguments.
  const listen = vi.spyOn(backend.database, 'listen')
  stop = attachRealtime(server, backend)
  // The third argument for `realtime` is the callback that ends all channels after an outage;
  // keeping it lets a test play an outage without cutting the database off.
  endOutage = listen.mock.calls.find(([channel]) => channel === 'realtime')?.[2]
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterEach(async () => {
  // `splice(0)` empties the list while handing it over, so the next test starts without these
  // clients.
  await Promise.all(clients.splice(0).map((client) => client.removeAllChannels()))
})
afterAll(async () => {
  // The endpoint stops first, as its listeners use the database and its sockets use the server;
  // the backend goes last.
  await stop()
  await new Promise((done) => server.close(done))
  await backend.close()
})

/**
 * Without a token the client has only the anonymous key and counts as a visitor. Sessions are
 * neither stored nor refreshed, so clients in one process don't share a login and a short-lived
 * token really runs out.
 */
async function connect(token?: string, at = address): Promise<SupabaseClient> {
  const client = createClient(at, backend.keys.anon, {
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: ws as never },
  })
  clients.push(client)
  if (token) await client.realtime.setAuth(token)
  return client
}

/** Subscribes and returns the first state that the channel reaches. */
const subscribe = (channel: RealtimeChannel) =>
  new Promise<string>((done) => channel.subscribe((state) => done(state)))

/**
 * `extra` is the JSON string "7", not the number, so a conversion on the way would show. `secret`
 * holds a word that can be searched for in what arrives.
 */
const note = (store: string, body: string) =>
  backend.database.query<{ id: string }>(
    `insert into notes (store_id, body, secret, amount, extra) values ($1, $2, 'hidden', 12.5, '"7"') returning id`,
    [store, body],
  )

describe('row changes', () => {
  it('reach those who may read the row, as it is, without hidden columns', async () => {
    const mine: Record<string, unknown>[] = []
    // The rival and the visitor share this list, as neither may receive anything.
    const theirs: unknown[] = []
    const channel = (client: SupabaseClient, heard: unknown[]) =>
      client
        .channel(`any-${Math.random()}`)
        .on('postgres_changes', { event: '*', schema: 'public', table: 'notes' }, (change) =>
          heard.push(change),
        )
    expect(await subscribe(channel(await connect(shop.token), mine))).toBe('SUBSCRIBED')
    expect(await subscribe(channel(await connect(rival.token), theirs))).toBe('SUBSCRIBED')
    expect(await subscribe(channel(await connect(), theirs))).toBe('SUBSCRIBED')

    const [row] = await note(shop.id, 'first')
    // Each write waits until the one before has arrived, so that no two of them are gathered into
    // the same 10 ms batch.
    await vi.waitFor(() => expect(mine).toHaveLength(1))
    await backend.database.query(`update notes set body = 'changed' where id = $1`, [row?.id])
    await vi.waitFor(() => expect(mine).toHaveLength(2))
    await backend.database.query(`delete from notes where id = $1`, [row?.id])
    await vi.waitFor(() => expect(mine).toHaveLength(3))

    const whole = { id: row?.id, store_id: shop.id, amount: 12.5, extra: '7' }
    expect(mine).toMatchObject([
      { eventType: 'INSERT', table: 'notes', new: { ...whole, body: 'first' }, old: {} },
      { eventType: 'UPDATE', new: { ...whole, body: 'changed' }, old: { id: row?.id } },
      { eventType: 'DELETE', new: {}, old: { id: row?.id } },
    ])
    // `toMatchObject` lets extra properties pass, so the hidden column is looked for in the whole
    // text of what was received.
    expect(JSON.stringify(mine)).not.toContain('hidden')
    expect(theirs).toEqual([])
  })

  it('keep their order and respect each listener’s event and filter', async () => {
    const messages: string[] = []
    const client = await connect(shop.token)
    const [kept] = await note(shop.id, 'kept')
    // Gives the announcement of 'kept' time to pass before anyone subscribes; otherwise its insert
    // could turn up among the messages below.
    await new Promise((done) => setTimeout(done, 50))
    const on = (event: 'INSERT' | 'UPDATE', filter: string) =>
      [
        { event, schema: 'public', table: 'notes', filter } as const,
        (change: { new: { body?: string } }) => messages.push(`${event} ${change.new.body}`),
      ] as const
    // Three subscriptions share one channel, and each must hear only its own matches. The last one
    // matches nothing: as a number 12.5 is below 100, although as text '12.5' would sort after
    // '100'.
    const channel = client
      .channel('filtered')
      .on('postgres_changes', ...on('INSERT', `store_id=eq.${shop.id}`))
      .on('postgres_changes', ...on('UPDATE', `id=eq.${kept?.id}`))
      .on('postgres_changes', ...on('INSERT', 'amount=gt.100'))
    expect(await subscribe(channel)).toBe('SUBSCRIBED')
    for (const body of ['a', 'b', 'c']) await note(shop.id, body)
    await vi.waitFor(() => expect(messages).toEqual(['INSERT a', 'INSERT b', 'INSERT c']))
    // The update touches two rows, but only 'kept' has the id that the UPDATE filter names. With
    // the three inserts that makes four messages, and 'a!' would be a fifth.
    await backend.database.query(`update notes set body = body || '!' where body in ('a', 'kept')`)
    await vi.waitFor(() => expect(messages).toContain('UPDATE kept!'))
    expect(messages).toHaveLength(4)
  })

  it('are refused for tables that announce nothing and for filters that are not understood', async () => {
    const client = await connect(shop.token)
    const on = (name: string, table: string, filter?: string) =>
      subscribe(
        client
          .channel(name)
          .on('postgres_changes', { event: '*', schema: 'public', table, filter }, () => {}),
      )
    // The first is refused because `users` has no announcing trigger, the second because `sounds`
    // is not among the operators, although its table is fine.
    expect(await on('one', 'users')).toBe('CHANNEL_ERROR')
    expect(await on('two', 'notes', 'body=sounds.like')).toBe('CHANNEL_ERROR')
  })
})

describe('channels', () => {
  it('admit only those who belong', async () => {
    const shopper = await openShop(backend, 'Shopper')
    // The shopper owns a store of their own and is also a customer of the first shop under the
    // same user id, so only the customer row can explain being let into the thread.
    await backend.database.query(`insert into customers (id, store_id, name) values ($1, $2, 'Shopper')`, [
      shopper.ownerId,
      shop.id,
    ])
    const [thread] = await backend.database.query<{ id: string }>(
      `insert into ecommerce_message_threads (store_id, customer_id) values ($1, $2) returning id`,
      [shop.id, shopper.ownerId],
    )
    const [payment] = await backend.database.query<{ id: string }>(
      `insert into pending_c2b_payments (store_id, amount, reference_code, expires_at) values ($1, 5, 'PAY-1', now()) returning id`,
      [shop.id],
    )
    const people = { owner: shop.token, rival: rival.token, shopper: shopper.token, visitor: undefined }
    const admitted = async (topic: string) => {
      // All four try at the same time, each over a fresh client. `Promise.all` keeps the order of
      // `people`, which is why the expected lists can be compared exactly.
      const states = Object.entries(people).map(async ([who, token]) => [
        who,
        await subscribe((await connect(token)).channel(topic)),
      ])
      return (await Promise.all(states)).filter(([, state]) => state === 'SUBSCRIBED').map(([who]) => who)
    }
    expect(await admitted(`messaging:${shop.id}`)).toEqual(['owner'])
    expect(await admitted(`thread:${thread?.id}`)).toEqual(['owner', 'shopper'])
    expect(await admitted(`pending_c2b_payment:${payment?.id}`)).toEqual(['owner'])
    // A topic with a malformed id must lead to a refusal, and the operators' topic is closed even
    // to a shop's owner. 'lobby' belongs to nobody, so the visitor gets in as well.
    expect(await admitted('messaging:nonsense')).toEqual([])
    expect(await admitted('operator-messaging-moderation')).toEqual([])
    expect(await admitted('lobby')).toEqual(['owner', 'rival', 'shopper', 'visitor'])
  })

  it('carry broadcasts to the others, also from one who has not joined', async () => {
    const messages: unknown[] = []
    const open = async (who: string) =>
      (await connect())
        .channel('room')
        .on('broadcast', { event: 'typing' }, ({ payload }) => messages.push([who, payload]))
    const [first, second] = [await open('first'), await open('second')]
    await Promise.all([subscribe(first), subscribe(second)])
    await first.send({ type: 'broadcast', event: 'typing', payload: { text: 'Zoë' } })
    // The first client hears nothing of its own message because its channel did not ask for that.
    // The accent shows that the text survives the trip through bytes.
    await vi.waitFor(() => expect(messages).toEqual([['second', { text: 'Zoë' }]]))

    // Sending without having joined falls back to an HTTP request, and the client library prints a
    // warning about it.
    vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
    const outside = (await connect()).channel('room')
    expect(await outside.send({ type: 'broadcast', event: 'typing', payload: { text: 'late' } })).toBe('ok')
    // One message from before plus two now: a request over HTTP has no channel of its own to leave
    // out, so both listeners receive it.
    await vi.waitFor(() => expect(messages).toHaveLength(3))
    const closed = (await connect(rival.token)).channel(`messaging:${shop.id}`)
    await expect(closed.httpSend('typing', { text: 'no' })).rejects.toThrow('belong')
  })

  it('carry broadcasts to those who are connected to another process', async () => {
    const settings = { ...backend.settings, databaseUrl: 'postgres://db.example/shop' }
    const other = createServer()
    // This second endpoint plays the other process. It gets different settings but the same
    // database object, through which the broadcast has to travel to reach the first endpoint.
    const stopOther = attachRealtime(other, { ...backend, settings })
    await new Promise<void>((done) => other.listen(0, '127.0.0.1', done))
    const messages: unknown[] = []
    const open = async (who: string, at?: string) =>
      (await connect(undefined, at))
        .channel('room', { config: { broadcast: { ack: true } } })
        .on('broadcast', { event: 'typing' }, ({ payload }) => messages.push([who, payload]))
    const there = `http://127.0.0.1:${(other.address() as AddressInfo).port}`
    const [here, speaker, beside] = [
      await open('here'),
      await open('speaker', there),
      await open('beside', there),
    ]
    await Promise.all([subscribe(here), subscribe(speaker), subscribe(beside)])
    const text = 'Zoë'
    // With `ack` on, `send` resolves once the server has replied, so 'ok' means that the broadcast
    // was accepted.
    expect(await speaker.send({ type: 'broadcast', event: 'typing', payload: { text } })).toBe('ok')
    await vi.waitFor(() => expect(messages).toContainEqual(['here', { text }]))
    // Exact equality rules out duplicates: 'beside' is served directly, and the relayed copy that
    // returns to its own process is dropped by its `from`. The speaker does not hear itself.
    expect(messages).toEqual([
      ['beside', { text }],
      ['here', { text }],
    ])
    await stopOther()
    other.close()
  })

  // The two counts sit on either side of the limit: 100 messages are accepted, one more is too
  // large a request.
  it.each([
    [100, 202],
    [101, 413],
  ])('answer %i broadcasts in one request with %i', async (count, status) => {
    const body = JSON.stringify({ messages: Array(count).fill({ topic: 'hall', event: 'ping' }) })
    const answer = await backend.fetch('http://merovant.test/realtime/v1/api/broadcast', {
      method: 'POST',
      body,
    })
    expect(answer.status).toBe(status)
  })

  it('are refused with too many subscriptions', async () => {
    const channel = (await connect()).channel('greedy')
    // Counts from 0 through 50, which makes 51 subscriptions, one more than a channel may have.
    for (let n = 0; n <= 50; n++)
      channel.on(
        'postgres_changes',
        { event: '*', schema: 'public', table: 'notes', filter: `amount=eq.${n}` },
        () => {},
      )
    const error = await new Promise<Error | undefined>((done) => channel.subscribe((_, error) => done(error)))
    expect(error?.message).toContain('Too many subscriptions')
  })

  it('end for a listener who stops reading, so that nothing piles up for it', async () => {
    // A bare socket, because reading has to be paused, which the client library offers no way to
    // do.
    const slow = new ws(`${address}/realtime/v1/websocket?apikey=${backend.keys.anon}&vsn=2.0.0`)
    // An 'error' event without a listener would be thrown and fail the test.
    slow.on('error', () => {})
    await once(slow, 'open')
    slow.send(JSON.stringify(['1', '1', 'realtime:hall', 'phx_join', {}]))
    // Waits for the reply to the join, so that the socket is a member of the topic before it stops
    // reading.
    await once(slow, 'message')
    slow.pause()
    const talker = (await connect()).channel('hall', { config: { broadcast: { ack: true } } })
    await subscribe(talker)
    const text = 'x'.repeat(7000)
    // 3000 messages of 7000 characters come to at least 21 MB, meant to exceed what the system's
    // socket buffers absorb for a reader that has stopped. Each send waits for its
    // acknowledgement, so the talker itself never floods the server.
    for (let n = 0; n < 3000; n++) await talker.send({ type: 'broadcast', event: 'noise', payload: { text } })
    // Only a socket that reads again can notice that the other side has closed it.
    slow.resume()
    await vi.waitFor(() => expect(slow.readyState).toBe(ws.CLOSED), 5000)
  })

  it('read no faster than they answer, so that a flood waits at its sender', async () => {
    const socket = new ws(`${address}/realtime/v1/websocket?apikey=${backend.keys.anon}&vsn=2.0.0`)
    await once(socket, 'open')
    const heartbeat = JSON.stringify([null, '1', 'phoenix', 'heartbeat', { text: 'x'.repeat(50_000) }])
    let replies = 0
    socket.on('message', () => replies++)
    // About 125 MB are queued without waiting for a single reply. Each heartbeat must still be
    // answered, so the flood may be slowed down but not dropped or cut off.
    for (let n = 0; n < 2500; n++) socket.send(heartbeat)
    await vi.waitFor(() => expect(replies).toBe(2500), 20_000)
    socket.terminate()
  })

  // The first path is awkward on purpose: `//` has an empty host, which the URL constructor
  // rejects. The second is a path where no socket is offered, and the third has the right path but
  // a wrong key.
  it.each(['//', '/elsewhere', '/realtime/v1/websocket?apikey=wrong'])(
    'are not opened at %s',
    async (path) => {
      // Writing the upgrade request by hand gives access to the raw status line, which has to be
      // 401 or 404.
      const socket = createConnection(Number(new URL(address).port), '127.0.0.1')
      socket.write(`GET ${path} HTTP/1.1\r\nHost: shop\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`)
      const [answer] = await once(socket, 'data')
      socket.resetAndDestroy()
      expect(String(answer)).toMatch(/^HTTP\/1.1 40[14] /)
    },
  )

  it('end when their session is ended', async () => {
    const session = crypto.randomUUID()
    // The test picks the session id itself, so that it can delete just this session later while
    // the token would be valid for another hour.
    const client = await connect(await sessionToken(backend, shop.ownerId, 3600, session))
    const states: string[] = []
    client.channel(`messaging:${shop.id}`).subscribe((state) => states.push(state))
    await vi.waitFor(() => expect(states).toEqual(['SUBSCRIBED']))
    await backend.database.query('delete from auth.sessions where id = $1', [session])
    // `toContain` instead of an exact list, since the client tries to rejoin and may add further
    // states.
    await vi.waitFor(() => expect(states).toContain('CHANNEL_ERROR'))
  })

  it('end when their session is ended while they are joined', async () => {
    const session = crypto.randomUUID()
    const client = await connect(await sessionToken(backend, shop.ownerId, 3600, session))
    // Taken before the spy is installed, so that the replacement calls the real query and not
    // itself.
    const { query } = backend.database
    const spy = vi.spyOn(backend.database, 'query').mockImplementation(async (sql, values) => {
      // The lookup of announcing tables runs after the caller was admitted and before the channel
      // is added, so the session ends exactly in between. This needs the subscription to row
      // changes below: without one, a join skips that lookup.
      if (sql.includes('app.announce')) await query('delete from auth.sessions where id = $1', [session])
      return query(sql, values)
    })
    const states: string[] = []
    client
      .channel('any')
      .on('postgres_changes', { event: '*', schema: 'public', table: 'notes' }, () => {})
      .subscribe((state) => states.push(state))
    // The client goes on trying, and is refused each time.
    await vi.waitFor(() => expect(states.slice(0, 2)).toEqual(['SUBSCRIBED', 'CHANNEL_ERROR']), 5000)
    spy.mockRestore()
  })

  it('end for an employee who is let go, and for nobody else', async () => {
    const states: Record<string, string[]> = { gone: [], stays: [] }
    for (const [who, heard] of Object.entries(states)) {
      const client = await connect(await addEmployee(backend, shop, 'cashier'))
      client.channel(`messaging:${shop.id}`).subscribe((state) => heard.push(state))
      // The name is part of the comparison only so that a failure tells which employee it
      // concerns.
      await vi.waitFor(() => expect([who, heard]).toEqual([who, ['SUBSCRIBED']]))
      // Both cashiers are joined by now. The older row is the one of 'gone', who was added first;
      // this holds as long as no earlier test adds a cashier to this shop.
      if (who === 'stays')
        await backend.database.query(
          `delete from user_stores where id = (
             select id from user_stores where store_id = $1 and role = 'cashier' order by created_at limit 1)`,
          [shop.id],
        )
    }
    await vi.waitFor(() => expect(states.gone).toContain('CHANNEL_ERROR'))
    // Checked after the other channel has ended, so the change has been acted on by then. The
    // exact list also excludes an end followed by a rejoin.
    expect(states.stays).toEqual(['SUBSCRIBED'])
  })

  it('end for the staff of a store that is suspended', async () => {
    // A store of its own, because the suspension is not undone and the shared shop is needed by
    // later tests.
    const closed = await openShop(backend, 'Closed')
    const client = await connect(await addEmployee(backend, closed, 'cashier'))
    const states: string[] = []
    client.channel(`messaging:${closed.id}`).subscribe((state) => states.push(state))
    await vi.waitFor(() => expect(states).toEqual(['SUBSCRIBED']))
    await backend.database.query('update stores set is_active = false where id = $1', [closed.id])
    await vi.waitFor(() => expect(states).toContain('CHANNEL_ERROR'))
  })

  it('are joined anew after the database was out of reach, so that their listeners look again', async () => {
    const client = await connect(shop.token)
    const states: string[] = []
    client.channel(`messaging:${shop.id}`).subscribe((state) => states.push(state))
    await vi.waitFor(() => expect(states).toEqual(['SUBSCRIBED']))
    endOutage?.()
    // The exact list shows that the client comes back by itself, with nothing in the test asking
    // it to.
    await vi.waitFor(() => expect(states).toEqual(['SUBSCRIBED', 'CHANNEL_ERROR', 'SUBSCRIBED']), 5000)
  })

  it('end with the session’s token', async () => {
    const messages: unknown[] = []
    // The token lasts two seconds: long enough to join with, short enough to wait for its end.
    const client = await connect(await sessionToken(backend, shop.ownerId, 2))
    const states: string[] = []
    const channel = client
      .channel(`messaging:${shop.id}`)
      .on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'notes' }, (change) =>
        messages.push(change),
      )
    channel.subscribe((state) => states.push(state))
    await vi.waitFor(() => expect(states).toEqual(['SUBSCRIBED']))
    await vi.waitFor(() => expect(states).toContain('CHANNEL_ERROR'), 5000)
    await note(shop.id, 'too late')
    // An empty list proves something only after a delivery would have arrived; 100 ms is well
    // beyond the 10 ms for which changes are gathered.
    await new Promise((done) => setTimeout(done, 100))
    expect(messages).toEqual([])
  })
})
