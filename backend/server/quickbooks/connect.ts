/*
 * Connects a store to a QuickBooks company through OAuth, and disconnects it. `start` gives the
 * address for consent; `callback` redeems the state, trades the code for tokens and tries them on
 * the company. Only after that does it keep the tokens and switch the connection on.
 */
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { saveConnectorSettings } from '../integrations/connector-settings.ts'
import type { Connection } from '../oauth/connection.ts'
import { callbackSchema, redeemState, startAuthorization } from '../oauth/state.ts'
import { dropTokens, exchangeCode, keepTokens } from '../oauth/tokens.ts'
import { currencyOf } from '../store-currency.ts'
import { type Company, callQuickBooks } from './client.ts'
import { requeueJournal } from './quickbooks.jobs.ts'

/**
 * Carries no company id, since none is known before consent; `callback` adds it.
 */
const connectionOf = (backend: Backend, storeId: string): Connection => ({
  backend,
  storeId,
  provider: 'quickbooks',
})

export async function start(call: EdgeCall, storeId: string) {
  const { redirect_uri } = parseBody(call, callbackSchema.pick({ redirect_uri: true }))
  return { consent_url: await startAuthorization(call, connectionOf(call.backend, storeId), redirect_uri) }
}

/** Entries are copied as bare amounts, which would mean other money in a company that counts in another currency. */
async function requireSameCurrency(company: Company, bearer: string) {
  const ours = await currencyOf(company.backend, company.storeId)
  const { Preferences } = await callQuickBooks<{
    Preferences?: { CurrencyPrefs?: { HomeCurrency?: { value?: string } } }
  }>(company, 'preferences', { bearer })
  const theirs = Preferences?.CurrencyPrefs?.HomeCurrency?.value
  // An unknown currency on either side passes. Only two known, different ones, such as EUR and
  // USD, are refused.
  if (!ours || !theirs || ours === theirs) return
  throw new HttpError(
    'wrong_currency',
    `This QuickBooks company keeps its books in ${theirs}, and your store in ${ours}. Connect a company in ${ours}.`,
    409,
  )
}

export async function callback(call: EdgeCall, storeId: string) {
  // Digits only, because the id becomes part of a request's path.
  const body = parseBody(call, callbackSchema.extend({ realm_id: z.string().regex(/^\d{1,32}$/) }))
  const connection = connectionOf(call.backend, storeId)
  await redeemState(call, connection, body)
  const tokens = await exchangeCode(connection, { code: body.code, redirect_uri: body.redirect_uri })
  // The company's id came through the browser: it counts once the token has opened it.
  const realmId = body.realm_id
  const company = { ...connection, realmId }
  // The new token is handed over directly, as it is not kept yet.
  await callQuickBooks(company, `companyinfo/${realmId}`, { bearer: tokens.access })
  await requireSameCurrency(company, tokens.access)
  // Kept before the settings are saved, so a connection that is switched on already has its
  // tokens.
  await keepTokens(connection, tokens)
  // One transaction, so the store is never marked as connected without its journal being queued
  // again.
  await call.backend.database.transaction(async (inside) => {
    await saveConnectorSettings(inside, storeId, {
      quickbooks_enabled: true,
      quickbooks_realm_id: realmId,
      quickbooks_connected_at: new Date().toISOString(),
    })
    await requeueJournal(inside, storeId)
  })
  return { connected: true }
}

export async function disconnect({ backend }: EdgeCall, storeId: string) {
  // The settings go first: from here on `findCompany` returns null, even if dropping the tokens
  // fails.
  await saveConnectorSettings(backend.database, storeId, {
    quickbooks_enabled: false,
    quickbooks_realm_id: null,
    quickbooks_connected_at: null,
    quickbooks_last_sync_at: null,
  })
  await dropTokens(connectionOf(backend, storeId))
}
