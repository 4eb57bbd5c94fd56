import type { Tool as ToolDefinition } from '@anthropic-ai/sdk/resources/messages'
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { asCaller, type Caller } from '../database/database.ts'
import { parseBody } from '../edge-function.ts'

export type Figures = Record<string, string | number>

/** Rows that a tool has read, which a chart may draw. */
export interface Dataset {
  xKey: string
  columns: Record<string, { label: string; isMoney?: boolean }>
  rows: Figures[]
}

interface Chart {
  id: string
  kind: string
  title: string
  subtitle?: string
  xKey: string
  series: { key: string; label: string }[]
  rows: Figures[]
  valueFormat?: 'currency'
  currency?: string
}

interface Action {
  type: string
  id: string
  /** What was done, in a sentence for the merchant. */
  summary: string
  banners?: { slot: string; url: string }[]
}

/** One question while it is being answered. */
export interface Inquiry {
  backend: Backend
  caller: Caller
  storeId: string
  currency: string
  /** Once the model has seen text from the store's data, what it asks for may not be the merchant's wish. */
  sawStoreText: boolean
  datasets: Map<string, Dataset>
  citations: { source: string }[]
  charts: Chart[]
  actions: Action[]
}

interface ToolSpec<Input> {
  name: string
  description: string
  /** It is offered to those who hold one of these, and to every member without any. */
  permissions: string[]
  input: z.ZodType<Input>
  /** Its result holds names or other text that anybody may have written. */
  returnsStoreText?: boolean
  /** It counts against the number of changes that one question may make. */
  writes?: boolean
  run(input: Input, inquiry: Inquiry): Promise<object>
}

export interface Tool extends Pick<ToolSpec<never>, 'permissions' | 'returnsStoreText' | 'writes'> {
  definition: ToolDefinition
  call(input: unknown, inquiry: Inquiry): Promise<object>
}

export function defineTool<Input>({ name, description, input, run, ...traits }: ToolSpec<Input>): Tool {
  const schema = z.toJSONSchema(input, { io: 'input' })
  return {
    ...traits,
    definition: { name, description, input_schema: { ...schema, type: 'object' } },
    call: (rawInput, inquiry) => run(parseBody({ body: Object(rawInput) }, input), inquiry),
  }
}

/** Runs one statement with the caller's permissions. The store's id is `$1`. */
export const queryAsCaller = <Row>(
  { backend, caller, storeId }: Pick<Inquiry, 'backend' | 'caller' | 'storeId'>,
  sql: string,
  ...values: unknown[]
) => asCaller(backend.database, caller, storeId, (inside) => inside.query<Row>(sql, [storeId, ...values]))
