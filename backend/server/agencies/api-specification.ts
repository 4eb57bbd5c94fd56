/*
 * Builds the OpenAPI document that an agency's host serves. The requested URL is resolved to an
 * agency, and without an enabled row for it the answer is a 404. Each mounted route that qualifies
 * then becomes an operation, combining what its method and path tell with the entry in
 * DESCRIPTIONS under the same key. The agency's saved texts fill the title, description, contact
 * and the hint on API keys, with defaults built from the site's name.
 */
import { z } from 'zod'
import type { Database } from '../../../src/foundation/backend/database.ts'
import { MOST_PUSHED_PRODUCTS } from '../../../src/services/connect/protocol.ts'
import { quoteSchema } from '../avalara/quote-tax.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { siteOf } from '../sites.ts'

/**
 * A route as the router lists it, with parameters written as `:code`.
 */
interface Route {
  method: string
  path: string
}

/**
 * DESCRIPTIONS finds these by method, a space and the router's path, so renaming a route without
 * its key silently drops its description.
 */
interface Description {
  summary: string
  /**
   * Written out as the name of a security scheme, so each value needs its entry under
   * securitySchemes in apiSpecification.
   */
  auth?: 'apiKey' | 'session'
  description?: string
  query?: string[]
  headers?: string[]
  body?: z.ZodType
}

/**
 * `texts('code', 'message')` is an object with two required strings.
 */
const texts = (...names: string[]) => z.object(Object.fromEntries(names.map((name) => [name, z.string()])))

const FEED = {
  description: "`code` is the store's code or id. A feed that the store has protected needs its `token`.",
  query: ['token'],
}

/** What the router can't tell. A route without an entry is listed by its method and path. */
const DESCRIPTIONS: Record<string, Description> = {
  'GET /v1/connect/authorize': {
    summary: 'Describe an authorization request',
    query: ['client_id', 'redirect_uri', 'scope', 'state'],
  },
  'POST /v1/connect/authorize': { summary: 'Approve an authorization request', auth: 'session' },
  'POST /v1/connect/token': {
    summary: 'Exchange an authorization code for a key pair',
    body: texts('client_id', 'client_secret', 'code', 'redirect_uri'),
  },
  'GET /v1/connect/sessions': {
    summary: "List a store's connected apps",
    auth: 'session',
    query: ['store_id'],
  },
  'POST /v1/connect/revoke': {
    summary: 'End a connection',
    description: 'An app adds its client_secret to the body; a member of the store sends their access token.',
    body: texts('store_id', 'pair_id', 'client_id').extend({ client_secret: z.string().optional() }),
  },
  'GET /v1/feeds/:code/products.json': { summary: "Read a store's product feed as JSON", ...FEED },
  'GET /v1/feeds/:code/products.xml': { summary: "Read a store's product feed as XML", ...FEED },
  'POST /v1/ingest/products': {
    summary: 'Create or update products',
    description:
      "Takes a secret key; a sandbox key only checks the rows. If the store has a signing secret, X-Signature is the hex HMAC-SHA256 of X-Timestamp (Unix seconds), a dot and the body. Connected apps don't sign.",
    auth: 'apiKey',
    headers: ['X-Timestamp', 'X-Signature'],
    body: z.object({ products: z.array(z.looseObject({})).min(1).max(MOST_PUSHED_PRODUCTS) }),
  },
  'POST /v1/tax/resolve': {
    summary: "Calculate a cart's tax",
    auth: 'session',
    body: z.intersection(texts('store_id'), quoteSchema),
  },
  'POST /v1/tax/refund': {
    summary: 'Reverse the tax of a return',
    auth: 'session',
    body: texts('store_id', 'doc_code'),
  },
}

/** These serve the back office alone. */
const INTERNAL = /^\/v1\/(assistant\/|store\/info\/cache|openapi)/

/**
 * Matches `:code` and also a pattern in braces after it, so that `:id{[0-9]+}` is reduced to its
 * name. The g flag suits matchAll and replace; with `test` it would carry a position over from one
 * call to the next.
 */
const PARAMETER = /:(\w+)(\{[^/]*\})?/g

const jsonContent = (schema: object) => ({ 'application/json': { schema } })

/**
 * A route without a description yields undefined fields, which JSON leaves out. Its operationId
 * comes from the method and path: `GET /v1/feeds/:code/products.json` becomes
 * `get_v1_feeds_code_products_json`.
 */
function operationOf({ method, path }: Route) {
  const {
    summary,
    description,
    auth,
    query = [],
    headers = [],
    body,
  } = DESCRIPTIONS[`${method} ${path}`] ?? {}
  const schema = { type: 'string' }
  // A method other than GET gets a request body, a plain object if none is described. `io:
  // 'input'` describes what a caller sends, before defaults and transforms, and `unrepresentable:
  // 'any'` keeps a type that JSON Schema can't express from throwing and failing the whole
  // document.
  return {
    operationId: `${method}${path}`.toLowerCase().replace(/[^a-z0-9]+/g, '_'),
    summary,
    description,
    security: auth && [{ [auth]: [] }],
    parameters: [
      ...[...path.matchAll(PARAMETER)].map(([, name]) => ({ name, in: 'path', required: true, schema })),
      ...query.map((name) => ({ name, in: 'query', schema })),
      ...headers.map((name) => ({ name, in: 'header', schema })),
    ],
    ...(method !== 'GET' && {
      requestBody: {
        content: jsonContent(
          body ? z.toJSONSchema(body, { io: 'input', unrepresentable: 'any' }) : { type: 'object' },
        ),
      },
    }),
    responses: {
      200: {
        description: 'Success',
        content: path.endsWith('.xml') ? { 'application/xml': { schema } } : jsonContent({ type: 'object' }),
      },
      default: {
        description: 'A refusal or failure',
        content: jsonContent(z.toJSONSchema(z.object({ error: texts('code', 'message') }))),
      },
    },
  }
}

/** The OpenAPI document of the agency whose host was asked, made from the routes that are mounted. */
export async function apiSpecification(backend: Backend, url: string, routes: Route[]) {
  const { agencyId, name, origin } = await siteOf(backend, url)
  // A row whose flag is false or null doesn't match, so switching off takes effect at the next
  // request.
  const [client] = await backend.database.query<Database['public']['Tables']['agency_api_clients']['Row']>(
    'select * from agency_api_clients where agency_id = $1 and enabled',
    [agencyId],
  )
  if (!client) throw new HttpError('not_found', 'No specification is published here.', 404)
  const paths: Record<string, object> = {}
  for (const route of routes) {
    // `ALL` is no method that OpenAPI knows. INTERNAL also matches `/v1/openapi.json`, so the
    // document doesn't list itself.
    if (route.method === 'ALL' || !route.path.startsWith('/v1/') || INTERNAL.test(route.path)) continue
    const path = route.path.replace(PARAMETER, '{$1}')
    // Merged with what the path has already: GET and POST of `/v1/connect/authorize` share one
    // entry, and a plain assignment would lose the first.
    paths[path] = { ...paths[path], [route.method.toLowerCase()]: operationOf(route) }
  }
  const bearer = (description: string) => ({ type: 'http', scheme: 'bearer', description })
  // `||` lets an empty title or description fall back to the default as well. The optional links
  // turn from null to undefined, so that JSON omits them.
  return {
    openapi: '3.1.0',
    info: {
      title: client.api_title || `${name} API`,
      version: '1',
      description: client.api_description || `Build on the stores that run on ${name}.`,
      termsOfService: client.terms_url ?? undefined,
      contact: { name, email: client.support_email ?? undefined, url: client.support_url ?? undefined },
    },
    servers: [{ url: origin }],
    paths,
    components: {
      securitySchemes: {
        apiKey: bearer(client.keys_location || 'Generate API keys from your dashboard under Integrations.'),
        session: bearer('The access token of a signed-in member of the store.'),
      },
    },
  }
}
