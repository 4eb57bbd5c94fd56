import type { ProviderInterface } from '../../../src/services/integrations/extension-catalogue.ts'
import type { Backend } from '../backend.ts'
import { ProviderError } from '../providers/provider-error.ts'
import type { RunnableExtension } from './run-context.ts'
import { type EventInput, findExtensions, runExtension } from './run-extension.ts'

/** The merchant's own provider that a store has put in the place of a built-in one. */
export async function selectedExtension(
  backend: Backend,
  storeId: string,
  provides: ProviderInterface,
): Promise<RunnableExtension | undefined> {
  const condition = 'e.id in (select id from app.selected_extension($1, $2))'
  return (await findExtensions(backend, storeId, condition, provides))[0]
}

/** Asks a provider, and throws unless its run succeeded. The answer is the merchant's word: check it. */
export async function callExtension<Answer>(
  backend: Backend,
  extension: RunnableExtension,
  event: EventInput,
): Promise<Answer | null> {
  const { status, output, error, log } = await runExtension(backend, extension, event)
  if (status === 'ok') return (output ?? null) as Answer | null
  const reason = error ?? log.at(-1) ?? 'It did nothing.'
  throw new ProviderError(
    status === 'skipped' ? 'provider_refused' : 'provider_unreachable',
    reason.startsWith(extension.name) ? reason : `${extension.name}: ${reason}`,
  )
}
