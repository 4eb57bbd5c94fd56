import * as z from 'zod'
import { getCurrencySymbol } from '../../../src/foundation/money/currencies.ts'
import { formatMoney } from '../../../src/foundation/money/money.ts'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'

/** What a run found and would do. Nothing is written until the runner calls `apply`, with the run's record. */
export interface Plan {
  outcome: 'acted' | 'proposed' | 'evaluated' | 'skipped'
  summary: string
  basis?: Record<string, string | number | boolean | string[] | null | undefined>
  apply?(inside: Queries): Promise<unknown>
  /** Mailed to the owner with a link to this page, in place of a change. */
  tellAt?: string
}

export interface RunContext {
  backend: Backend
  storeId: string
  /** Null while the autonomous pass tries a template out. */
  workflowId: string | null
  now: Date
}

export interface Template {
  /** `condition` says what to look for, `action` what to do. All but a collection's id have defaults. */
  condition: z.ZodObject
  action: z.ZodObject
  plan(context: RunContext, condition: unknown, action: unknown): Promise<Plan>
}

export function defineTemplate<Condition extends z.ZodRawShape, Action extends z.ZodRawShape>(definition: {
  condition: Condition
  action: Action
  plan(
    context: RunContext,
    condition: z.output<z.ZodObject<Condition>>,
    action: z.output<z.ZodObject<Action>>,
  ): Promise<Plan>
}): Template {
  const condition = z.strictObject(definition.condition)
  const action = z.strictObject(definition.action)
  return {
    condition,
    action,
    plan: (context, looksFor, does) =>
      definition.plan(context, condition.parse(looksFor ?? {}), action.parse(does ?? {})),
  }
}

/** Writes amounts in the store's currency. */
export async function moneyOf({ backend, storeId }: RunContext) {
  const [store] = await backend.database.query<{ code: string }>('select app.books_currency($1) as code', [
    storeId,
  ])
  const code = store?.code ?? 'USD'
  return (amount: number) => formatMoney(amount, { code, symbol: getCurrencySymbol(code) })
}

export const days = (usual: number) => z.int().min(1).max(365).default(usual)
export const count = (usual: number, most = 100) => z.int().min(1).max(most).default(usual)
export const percent = (usual: number) => z.number().min(1).max(90).default(usual)
