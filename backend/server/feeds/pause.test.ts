/*
 * Runs three readers at once beside a counter of event loop turns, and checks that they alternate
 * in order, one to a turn.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { pause } from './pause.ts'

test('however many feeds are being read, one goes on in each turn, and all get theirs', async () => {
  const pieces: string[] = []
  let turn = 0
  let isDone = false
  const read = async (name: string) => {
    for (let piece = 0; piece < 3; piece++) {
      await pause()
      pieces.push(`${name} in turn ${turn}`)
    }
  }
  const count = async () => {
    while (!isDone) {
      await setImmediate()
      turn++
    }
  }
  const counting = count()
  await Promise.all(['a', 'b', 'c'].map(read))
  isDone = true
  await counting
  expect(pieces.map((piece) => piece[0]).join('')).toBe('abcabcabc')
  // Without the reader's name, each piece is just its turn, so two in one turn would shrink the
  // set.
  expect(new Set(pieces.map((piece) => piece.slice(2))).size).toBe(pieces.length)
})
