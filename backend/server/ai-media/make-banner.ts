import { randomUUID } from 'node:crypto'
import type { Backend } from '../backend.ts'
import { generatorOf, makePicture } from './gemini.ts'
import { keepPreview, publish } from './media-files.ts'

/** A banner that belongs to no record, for an answer of the assistant. Returns its public address. */
export async function makeBanner(
  backend: Backend,
  storeId: string,
  wish: { prompt: string; ratio?: string },
): Promise<string> {
  const picture = await makePicture(await generatorOf(backend, storeId), { ratio: '21:9', ...wish })
  const { url } = await publish(backend, storeId, await keepPreview(backend, storeId, randomUUID(), picture))
  return url
}
