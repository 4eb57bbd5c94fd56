/*
 * Turns a store's saved settings into a `Company` and sends requests to QuickBooks for it. The
 * company's id goes into the path of each call, and longer lists are gathered page by page through
 * the same call.
 */
import type { Backend } from '../backend.ts'
import { readConnectorSettings } from '../integrations/connector-settings.ts'
import { type Connection, NotConnected } from '../oauth/connection.ts'
import { withAccessToken } from '../oauth/tokens.ts'
import { callProvider, type ProviderRequest } from '../providers/call-provider.ts'

/** A store's connection to one QuickBooks company. */
export interface Company extends Connection {
  realmId: string
}

export async function findCompany(backend: Backend, storeId: string): Promise<Company | null> {
  const settings = await readConnectorSettings(backend.database, storeId)
  // Needs both the switch and the id; if either is missing, the store counts as not connected.
  const realmId = settings?.quickbooks_enabled && settings.quickbooks_realm_id
  return realmId ? { backend, storeId, provider: 'quickbooks', realmId } : null
}

export async function requireCompany(backend: Backend, storeId: string): Promise<Company> {
  const company = await findCompany(backend, storeId)
  if (!company) throw new NotConnected('quickbooks')
  return company
}

/** With the store's token, unless the request brings its own. */
export function callQuickBooks<Answer>(
  company: Company,
  path: string,
  request: ProviderRequest = {},
): Promise<Answer> {
  // The request is spread first, so its headers are replaced by these, while its `query` may
  // override `minorversion`.
  const send = (bearer: string) =>
    callProvider<Answer>(company.backend, 'quickbooks', `/v3/company/${company.realmId}/${path}`, {
      ...request,
      bearer,
      headers: { accept: 'application/json' },
      query: { minorversion: '75', ...request.query },
    })
  return request.bearer ? send(request.bearer) : withAccessToken(company, send)
}

const PAGE_SIZE = 1000

/**
 * Positions count from 1, so after 1000 rows the next page starts at 1001. Exactly 1000 rows cost
 * a second request, which comes back empty. `entity` and `condition` enter the query as they
 * stand, so quotes in a value are the caller's to escape.
 */
export async function queryAll<Row>(company: Company, entity: string, condition: string): Promise<Row[]> {
  const rows: Row[] = []
  for (;;) {
    const query = `select * from ${entity} where ${condition} startposition ${rows.length + 1} maxresults ${PAGE_SIZE}`
    const answer = await callQuickBooks<{ QueryResponse: Record<string, Row[]> }>(company, 'query', {
      query: { query },
    })
    const page = answer.QueryResponse[entity] ?? []
    rows.push(...page)
    if (page.length < PAGE_SIZE) return rows
  }
}
