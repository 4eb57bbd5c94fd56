import type { Extension } from '../../../src/services/integrations/extension-catalogue.ts'
import type { Backend } from '../backend.ts'
import type { Network } from './network.ts'

export interface RunnableExtension extends Extension {
  store_id: string
  config: Record<string, unknown>
  /** What the till and other callers know it by. */
  provider: string
}

export interface ExtensionEvent {
  /** The same when an event is delivered again. */
  id: string
  type: string
  store_id: string
  environment: 'production' | 'sandbox'
  created_at: string
  data: object
}

/** What code, a recipe or a call to an endpoint works with during one run. */
export interface RunContext {
  backend: Backend
  extension: RunnableExtension
  event: ExtensionEvent
  network: Network
  timeoutMs: number
  log(line: string): void
}

/** A failure of the merchant's own making, whose message goes into the run log. */
export class RunFailure extends Error {
  constructor(
    message: string,
    readonly status: 'error' | 'timeout' | 'skipped' = 'error',
  ) {
    super(message)
  }
}
