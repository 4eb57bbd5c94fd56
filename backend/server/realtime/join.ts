/*
 * Decides whether a caller may enter a topic and builds the channel for it. A join first admits
 * the caller by token, then checks the requested row changes against the tables that announce
 * theirs, and only then touches the shared `Channels`. Refusals are thrown as `JoinRefused`, while
 * `mayJoin` just answers, so that membership can be asked again for channels that are already
 * open.
 */
import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { Backend } from '../backend.ts'
import { bearerOf } from '../caller.ts'
import { asCaller, type Caller, type Database } from '../database/database.ts'
import { type Fields, isRecord } from '../json.ts'
import type { ChangeSubscription, Channel } from './channel.ts'
import type { Channels } from './channels.ts'
import { readFilter } from './filters.ts'

/** Per socket. */
const MAX_CHANNELS = 100
/** Per channel: every row change is compared with each of them. */
const MAX_SUBSCRIPTIONS = 50

export const fields = (value: unknown): Fields => (isRecord(value) ? value : {})

export class JoinRefused extends Error {}

/** Whether a caller belongs to a topic; null where the topic belongs to nobody. */
export async function mayJoin(backend: Backend, caller: Caller, topic: string): Promise<boolean | null> {
  const [answer] = await asCaller(backend.database, caller, null, (inside) =>
    inside.query<{ may: boolean | null }>('select app.may_join($1) as may', [topic]),
  )
  return answer?.may ?? null
}

/** The caller that a token names, if it may join the topic; a private channel needs a topic that belongs to somebody. */
export async function admit(
  backend: Backend,
  token: unknown,
  topic: string,
  isPrivate: boolean,
): Promise<Caller> {
  const caller = await bearerOf(typeof token === 'string' ? token : '', backend)
  const may = await mayJoin(backend, caller, topic)
  // `false` refuses in either case, `null` only for a private channel: a topic that belongs to
  // nobody is open to whoever asks for it publicly.
  if (may === false || (isPrivate && may === null)) throw new JoinRefused('You do not belong to this channel')
  return caller
}

async function announcedTables(database: Database): Promise<string[]> {
  const rows = await database.query<{ name: string }>(
    `select c.relname as name from pg_trigger t join pg_class c on c.oid = t.tgrelid where t.tgfoid = 'app.announce'::regproc`,
  )
  return rows.map((row) => row.name)
}

async function readSubscriptions(
  database: Database,
  requestedChanges: unknown,
): Promise<ChangeSubscription[]> {
  if (!Array.isArray(requestedChanges) || !requestedChanges.length) return []
  if (requestedChanges.length > MAX_SUBSCRIPTIONS)
    throw new JoinRefused('Too many subscriptions in one channel')
  const tables = await announcedTables(database)
  return requestedChanges.map(fields).map(({ event, schema, table, filter: filterText }) => {
    const everyTable = table === undefined || table === null || table === '*'
    // `*` and a missing table both become `null` below, which stands for every table and needs no
    // look at the list; a named one has to be in it.
    if ((schema !== 'public' && schema !== '*') || !(everyTable || tables.includes(String(table))))
      throw new JoinRefused(`Changes of ${schema}.${table} are not announced`)
    const filter = typeof filterText === 'string' && filterText ? readFilter(filterText) : null
    // Refusing here keeps a subscription from silently running without the filter its client asked
    // for.
    if (filterText && !filter) throw new JoinRefused(`The filter ${filterText} is not understood`)
    return { id: randomUUID(), event: String(event), table: everyTable ? null : String(table), filter }
  })
}

/** Adds a channel as the client configured it; null if its socket has closed meanwhile. */
export async function join(
  backend: Backend,
  channels: Channels,
  { socket, topic, joinRef }: { socket: WebSocket; topic: string; joinRef: string | null },
  payload: Fields,
  key: string,
): Promise<Channel | null> {
  const config = fields(payload.config)
  const broadcastConfig = fields(config.broadcast)
  const caller = await admit(backend, payload.access_token ?? key, topic, config.private === true)
  const changes = await readSubscriptions(backend.database, config.postgres_changes)
  // Looked up only after the awaits above, as the socket may have closed during them; from here to
  // `add` nothing waits, so the answer still holds.
  const socketChannels = channels.bySocket.get(socket)
  if (!socketChannels) return null
  const previous = socketChannels.get(topic)
  // Taken out before the count, so that a client with 100 channels can still rejoin one of them. A
  // refusal further up leaves the earlier channel in place.
  if (previous) channels.remove(previous)
  if (socketChannels.size >= MAX_CHANNELS) throw new JoinRefused('Too many channels')
  const channel: Channel = {
    socket,
    topic,
    joinRef,
    caller,
    receivesOwn: broadcastConfig.self === true,
    acknowledged: broadcastConfig.ack === true,
    changes,
  }
  channels.add(channel)
  return channel
}
