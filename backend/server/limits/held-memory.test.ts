import { expect, test } from 'vitest'
import { asSender } from '../database/sender.ts'
import { holdInMemory } from './held-memory.ts'

test('who leaves long responses unread gets no more of them until they are taken, and others do', () => {
  const taken = new Set<string>()
  const ask = (name: string, length: number) =>
    asSender({ name, limitMs: 0, isAnswered: () => taken.has(name) }, () => holdInMemory(length))
  for (let response = 0; response < 4; response++) ask('idle', 60_000_000)
  expect(() => ask('idle', 60_000_000)).toThrow(/still on its way/)
  ask('idle', 1000)
  ask('busy', 60_000_000)
  taken.add('idle')
  ask('idle', 60_000_000)
})
