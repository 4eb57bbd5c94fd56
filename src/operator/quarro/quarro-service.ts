/*
 * Carries the console's requests to the generator and turns the answers into typed data. A page
 * uses one of the exported query options; its function calls the quarro-admin edge function with
 * an action name, then parses the part of the answer that it needs. Failures are thrown for the
 * query to hold, while an unserved report comes back as null. The keys share one prefix, so a
 * change can invalidate them together.
 */
import { keepPreviousData, queryOptions } from '@tanstack/react-query'
import type * as z from 'zod'
import { EdgeFunctionError, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import {
  agencyPage,
  automationReport,
  quarroOverview,
  storefrontHealthReport,
  userPage,
  workspacePage,
} from './quarro-answers'

/**
 * Used both as the request limit and in offsetOf; the pages also give it to their list state, so
 * page numbers and offsets agree.
 */
export const QUARRO_PAGE_SIZE = 15
/**
 * Query keys match by prefix, so invalidating this one reaches every query built by quarroQuery.
 */
export const QUARRO_KEY = ['operator', 'quarro']

interface QuarroAdminAnswer {
  available?: boolean
  overview?: unknown
  result?: unknown
}

async function callQuarroAdmin(action: string, params = {}): Promise<QuarroAdminAnswer> {
  try {
    return (await invokeEdgeFunction<QuarroAdminAnswer | null>('quarro-admin', { action, ...params })) ?? {}
  } catch (error) {
    if (!(error instanceof EdgeFunctionError)) throw error
    // Takes the first message that isn't empty, since QuarroPage shows the error's message to the
    // operator.
    const message = error.rawMessage || error.message || `quarro-admin ${action} failed`
    throw new EdgeFunctionError(message, error.code, error.rawMessage)
  }
}

function read<Data>(schema: z.ZodType<Data>, answer: unknown): Data {
  const parsed = schema.safeParse(answer)
  // Field fallbacks have already been applied, so this is reached when the structure itself is
  // wrong, for example when the overview is undefined.
  if (!parsed.success) throw new Error('Quarro answered in a form that this console cannot read.')
  return parsed.data
}

async function getQuarroOverview() {
  return read(quarroOverview, (await callQuarroAdmin('overview')).overview)
}

async function listQuarroWorkspaces(limit: number, offset: number) {
  return read(workspacePage, (await callQuarroAdmin('list_workspaces', { limit, offset })).result)
}

// The reports below are null where the generator doesn't serve them.

async function listQuarroUsers(params: { limit: number; offset: number; search: string }) {
  const { available, result } = await callQuarroAdmin('quarro_users', { ...params, days: 30 })
  // Only a literal true counts as served. A served roster without a result is read from {}, which
  // gives no users and a total of 0 instead of null.
  return available === true ? read(userPage, result ?? {}) : null
}

async function listQuarroAgencies(limit: number, offset: number) {
  const { available, result } = await callQuarroAdmin('quarro_agencies', { limit, offset })
  return available === true ? read(agencyPage, result ?? {}) : null
}

async function getQuarroAutomations() {
  const { available, result } = await callQuarroAdmin('quarro_automations')
  // Unlike the lists, a report without a result is null even when available: reading it from {}
  // would show zeros as if they had been measured.
  return available === true && result ? read(automationReport, result) : null
}

async function getQuarroStorefrontHealth() {
  const { available, result } = await callQuarroAdmin('quarro_storefront_health')
  return available === true && result ? read(storefrontHealthReport, result) : null
}

export async function unlockQuarroUser(userId: string, reason: string) {
  return (await callQuarroAdmin('quarro_user_unlock', { user_id: userId, reason })).result
}

/** Read at each opening, and never retried: every failure is filed in the error log. */
const quarroQuery = <Data>(key: unknown[], queryFn: () => Promise<Data>) =>
  queryOptions({
    queryKey: [...QUARRO_KEY, ...key],
    queryFn,
    retry: false,
    gcTime: 0,
    placeholderData: keepPreviousData,
  })

/**
 * Pages count from 1: page 1 starts at 0, and page 3 at (3 - 1) * 15 = 30.
 */
const offsetOf = (page: number) => (page - 1) * QUARRO_PAGE_SIZE

export const overviewQuery = quarroQuery(['overview'], getQuarroOverview)
export const automationsQuery = quarroQuery(['automations'], getQuarroAutomations)
export const storefrontHealthQuery = quarroQuery(['storefront-health'], getQuarroStorefrontHealth)
export const workspacesQuery = (page: number) =>
  quarroQuery(['workspaces', page], () => listQuarroWorkspaces(QUARRO_PAGE_SIZE, offsetOf(page)))
export const agenciesQuery = (page: number) =>
  quarroQuery(['agencies', page], () => listQuarroAgencies(QUARRO_PAGE_SIZE, offsetOf(page)))
/**
 * Page and search are both in the key, so each combination is fetched and held as a separate
 * result.
 */
export const usersQuery = (page: number, search: string) =>
  quarroQuery(['users', page, search], () =>
    listQuarroUsers({ limit: QUARRO_PAGE_SIZE, offset: offsetOf(page), search }),
  )
