/*
 * Checks that memory held for one sender is limited, for responses and request bodies alike,
 * without holding up other senders.
 */
import { expect, test } from 'vitest'
import { asSender } from '../database/sender.ts'
import { readBody } from '../json.ts'
import { holdInMemory } from './held-memory.ts'

test('who leaves long responses unread gets no more of them until they are taken, and others do', () => {
  const taken = new Set<string>()
  const ask = (name: string, length: number) =>
    asSender({ name, limitMs: 0, isAnswered: () => taken.has(name) }, () => holdInMemory(length))
  // Four make 240 million bytes, within the 256 million allowed; a fifth would make 300 million.
  for (let response = 0; response < 4; response++) ask('idle', 60_000_000)
  expect(() => ask('idle', 60_000_000)).toThrow(/still on its way/)
  // Below 100,000 bytes nothing is counted, so this passes even now.
  ask('idle', 1000)
  ask('busy', 60_000_000)
  taken.add('idle')
  ask('idle', 60_000_000)
})

test('who leaves long requests unfinished can begin no more of them', async () => {
  const send = (name: string) =>
    asSender({ name, limitMs: 0, isAnswered: () => false }, () => {
      // This body never ends, so `readBody` stays pending and the race yields the text, unless it
      // refuses at once.
      const unfinished = new ReadableStream()
      const init = { method: 'POST', body: unfinished, duplex: 'half' }
      return Promise.race([readBody(new Request('http://localhost', init), 60_000_000), 'on its way'])
    })
  for (let request = 0; request < 4; request++) expect(await send('slow')).toBe('on its way')
  await expect(send('slow')).rejects.toThrow(/still on its way/)
  expect(await send('quick')).toBe('on its way')
})
