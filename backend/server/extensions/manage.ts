/*
 * Lets a store list its extensions and their runs, change them, choose one as the provider of an
 * interface, and try one out. An extension that a merchant sends is checked by validExtension and
 * then travels as one JSON parameter, which PostgreSQL spreads over the columns in WRITTEN.
 * Statements that change an extension or a provider choice go through write, which names the
 * caller in the same transaction. Deleting and toggling must look the row up with ownExtension
 * first, since their statements carry just its id.
 */
import * as z from 'zod'
import type { Extension } from '../../../src/services/integrations/extension-catalogue.ts'
import { limit } from '../auth/limits.ts'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { checkAddress } from '../outbound/guarded-fetch.ts'
import { extensionSchema, interfaceSchema } from './extension-schema.ts'
import { findExtensions, runExtension } from './run-extension.ts'

const MAX_EXTENSIONS = 100

/**
 * The columns that a merchant may set. The insert's column list, the update's and GIVEN all take
 * their order from here, so a column added to this list reaches them together.
 */
const WRITTEN = `name, tier, kind, execution, trigger_event, provides, code, definition, endpoint_url,
  endpoint_secret_vault_id, is_sync, fail_mode, timeout_ms, secret_refs, enabled`
/**
 * Adds what a merchant may read but not set. An update merges a row of this shape with the patch,
 * and these three extra columns fall away again because GIVEN picks just those in WRITTEN.
 */
const SHOWN = `id, disabled_reason, agency_extension_id, ${WRITTEN}`
/**
 * Turns the JSON in $2 into typed columns, so a statement that embeds this must pass the extension
 * as its second parameter. Keys outside WRITTEN, such as id or store_id, have no effect, and a
 * column whose key is absent becomes null.
 */
const GIVEN = `select ${WRITTEN} from jsonb_populate_record(null::merchant_extensions, $2::text::jsonb)`

/** What a test run's event is called, where no store event sets the extension off. */
const TEST_EVENTS: Record<string, string> = {
  order_validate: 'order.validate',
  payment_adapter: 'payment.initialize',
  shipping_rates: 'shipping.rates',
  PaymentProvider: 'payment.initialize',
  ShippingProvider: 'shipping.rates',
  TaxProvider: 'tax.quote',
  EmailProvider: 'email.send',
  SmsProvider: 'sms.send',
}

/** What the actions need of a request, so that the assistant can run them too. */
type ManageCall = Pick<EdgeCall, 'backend' | 'caller' | 'body'>

const jsonObject = z.record(z.string(), z.unknown())
const idOf = (call: ManageCall) => parseBody(call, z.object({ id: z.guid() })).id
const notFound = () => new HttpError('not_found', 'This extension was not found.', 404)

/** Writes in the caller's name, so that the audit log knows who it was. */
function write<Row>({ backend, caller }: Omit<ManageCall, 'body'>, statement: string, values: unknown[]) {
  return backend.database.transaction(async (inside) => {
    // The last argument, true, limits the claims to this transaction. The statement must therefore
    // run on the same `inside`, or it would run without the caller's name.
    await inside.query(`select set_config('request.jwt.claims', $1, true)`, [
      JSON.stringify({ sub: caller.userId }),
    ])
    return inside.query<Row>(statement, values)
  })
}

/** One of the store's own; an agency's app is changed by the agency. */
export async function ownExtension({ backend }: Pick<ManageCall, 'backend'>, storeId: string, id: string) {
  const [extension] = await backend.database.query<Extension>(
    `select ${SHOWN} from merchant_extensions where store_id = $1 and id = $2 and agency_extension_id is null`,
    [storeId, id],
  )
  // Another store's id, an agency's app and an id that doesn't exist all end in the same 404.
  if (!extension) throw notFound()
  return extension
}

async function validExtension(
  { backend }: Pick<ManageCall, 'backend'>,
  storeId: string,
  body: Record<string, unknown>,
): Promise<string> {
  const extension = parseBody({ body }, extensionSchema)
  if (extension.execution === 'remote') checkAddress(backend, extension.endpoint_url)
  // The signing secret and those behind secret_refs are checked together with the store's id,
  // because a run later reads them by vault id alone.
  const vaultIds = [extension.endpoint_secret_vault_id, ...extension.secret_refs.map((ref) => ref.vault_id)]
  await backend.database.query(`select app.require_extension_secrets($1, string_to_array($2, ','))`, [
    storeId,
    vaultIds.filter(Boolean).join(),
  ])
  return JSON.stringify(extension)
}

export const reads = {
  async list({ backend: { database } }: EdgeCall, storeId: string) {
    return {
      // Whoever only views the page sees no code and no address, either of which may hold a credential.
      extensions: await database.query(
        `select id, name, tier, kind, execution, trigger_event, provides, is_sync, fail_mode, timeout_ms, enabled,
           disabled_reason, agency_extension_id
         from merchant_extensions where store_id = $1 order by created_at desc, id`,
        [storeId],
      ),
      selections: await database.query(
        `select interface, extension_id from store_provider_selection where store_id = $1 and environment = 'production'`,
        [storeId],
      ),
    }
  },

  async runs(call: EdgeCall, storeId: string) {
    const query = parseBody(
      call,
      z.object({ extension_id: z.guid(), limit: z.int().min(1).max(200).default(50) }),
    )
    // The filter by store keeps another store's runs out when its extension's id is sent. An
    // unknown extension gives an empty list, not an error.
    const runs = await call.backend.database.query(
      `select id, status, trigger, duration_ms, created_at, error, output, log from extension_runs
       where store_id = $1 and extension_id = $2 order by created_at desc limit $3`,
      [storeId, query.extension_id, query.limit],
    )
    return { runs }
  },
}

export const writes = {
  get: async (call: EdgeCall, storeId: string) => ({
    extension: await ownExtension(call, storeId, idOf(call)),
  }),

  async create(call: ManageCall, storeId: string) {
    const { extension: rawExtension, id } = parseBody(
      call,
      z.object({ extension: jsonObject, id: z.guid().optional() }),
    )
    // Inserts, or overwrites the row that already has this id, so repeating a create with the same
    // id makes no second row. The limit counts the store's other rows: with 99 of them the insert
    // goes through, with 100 no row comes back. Because the same id is left out of the count, a
    // full store can still send an existing extension again. The condition on the conflict keeps
    // another store's extension and an agency's app from being overwritten.
    const [extension] = await write<Extension>(
      call,
      `insert into merchant_extensions as e (id, store_id, ${WRITTEN})
       select coalesce($3, gen_random_uuid()), $1::uuid, given.* from (${GIVEN}) given
       where (select count(*) from merchant_extensions where store_id = $1 and id is distinct from $3) < ${MAX_EXTENSIONS}
       on conflict (id) do update set (${WRITTEN}) = (${GIVEN})
         where e.store_id = excluded.store_id and e.agency_extension_id is null returning ${SHOWN}`,
      [storeId, await validExtension(call, storeId, rawExtension), id ?? null],
    )
    if (!extension) throw new HttpError('too_many', `A store can have ${MAX_EXTENSIONS} extensions.`)
    return { extension }
  },

  async update(call: ManageCall, storeId: string) {
    const { id, patch } = parseBody(call, z.object({ id: z.guid(), patch: jsonObject }))
    // The patch is laid over the stored row and the whole is validated, since a patch may be valid
    // alone and still clash with what it leaves as it was. Top-level keys are replaced, not
    // merged: a patch with one entry in secret_refs drops the earlier entries.
    const mergedExtension = await validExtension(call, storeId, {
      ...(await ownExtension(call, storeId, id)),
      ...patch,
    })
    await write(
      call,
      `update merchant_extensions set (${WRITTEN}) = (${GIVEN}) where store_id = $1 and id = $3`,
      [storeId, mergedExtension, id],
    )
  },

  async delete(call: EdgeCall, storeId: string) {
    const { id } = await ownExtension(call, storeId, idOf(call))
    await write(call, 'delete from merchant_extensions where id = $1', [id])
  },

  async toggle(call: EdgeCall, storeId: string) {
    const { enabled } = parseBody(call, z.object({ enabled: z.boolean() }))
    const { id } = await ownExtension(call, storeId, idOf(call))
    await write(call, 'update merchant_extensions set enabled = $2 where id = $1', [id, enabled])
  },

  async select_provider(call: EdgeCall, storeId: string) {
    const choice = parseBody(
      call,
      z.object({
        interface: interfaceSchema,
        extension_id: z.guid().nullish(),
        environment: z.enum(['production', 'sandbox']).default('production'),
      }),
    )
    // In the order of $1 to $3 in both statements that take it. The lookup between them numbers
    // its parameters differently.
    const slot = [storeId, choice.environment, choice.interface]
    // No extension id means going back to the built-in provider, so the choice is deleted. It is
    // no error if there was none.
    if (!choice.extension_id) {
      await write(
        call,
        'delete from store_provider_selection where (store_id, environment, interface) = ($1, $2, $3)',
        slot,
      )
      return
    }
    // Unlike ownExtension, this also finds an agency's app, which a store may choose but not
    // change. Such an app counts as offered while agency_apps_of lists it.
    const [extension] = await call.backend.database.query<{ reason: string | null; is_offered: boolean }>(
      `select disabled_reason as reason, agency_extension_id is null
         or agency_extension_id in (select id from app.agency_apps_of($1)) as is_offered
       from merchant_extensions where store_id = $1 and provides = $2 and id = $3`,
      [storeId, choice.interface, choice.extension_id],
    )
    if (!extension) throw new HttpError('invalid_request', 'This extension is not a provider of that kind.')
    if (!extension.is_offered)
      throw new HttpError('invalid_request', 'This app is not available to your store any more.')
    if (extension.reason)
      throw new HttpError(
        'invalid_request',
        `This extension was switched off. ${extension.reason} Mend it and turn it on, then choose it here.`,
      )
    // One that stays off would leave the work to the built-in provider.
    await write(
      call,
      `with started as (update merchant_extensions set enabled = true where id = $4 and not enabled)
       insert into store_provider_selection (store_id, environment, interface, extension_id) values ($1, $2, $3, $4)
       on conflict (store_id, environment, interface) do update set extension_id = excluded.extension_id`,
      [...slot, choice.extension_id],
    )
  },

  async test_run(call: EdgeCall, storeId: string) {
    const { backend } = call
    const sample = z.record(z.string(), z.unknown(), 'The sample input must be a JSON object.').default({})
    const { extension_id: id, input } = parseBody(call, z.object({ extension_id: z.guid(), input: sample }))
    // Looked up with findExtensions because a run needs fields that its query adds, such as
    // `provider`. Whether the extension is enabled isn't asked, so it can be tried before it is
    // turned on.
    const [extension] = await findExtensions(
      backend,
      storeId,
      'e.id = $2 and e.agency_extension_id is null',
      id,
    )
    if (!extension) throw notFound()
    await limit(backend, `extension-test:${storeId}`, 100)
    // The kind decides first, then the interface, then the extension's own trigger. An
    // order_validate check is thus tested with order.validate whatever its trigger_event says.
    const type =
      TEST_EVENTS[extension.kind] ??
      TEST_EVENTS[extension.provides ?? ''] ??
      extension.trigger_event ??
      'test'
    // The sample is the event's data, unless it is a whole event.
    const event = z.object({ type: z.string(), data: jsonObject }).safeParse(input).data ?? {
      type,
      data: input,
    }
    // A sample of {"total": 5} arrives as the event's data, while one with a text `type` and an
    // object `data` is taken as the event. The environment is set last, so the sample can't make
    // this a production run, and a recipe's notify step then logs its message and queues nothing.
    return { result: await runExtension(backend, extension, { ...event, environment: 'sandbox' }) }
  },
}
