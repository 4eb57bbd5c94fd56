/*
 * Runs `Turns` with sleeps in place of database work and checks in which order the uses end, or
 * how long one has to wait. Each test makes its own `Turns`, so nothing that senders have used
 * carries over to the next test. Where history matters, a first round of uses builds it up and a
 * second one shows who goes first because of it. The clock is the real one, so the limits leave
 * some room.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { asSender } from './sender.ts'
import { Turns } from './turns.ts'

/** Starts these uses together, by name and duration, and returns the names in the order in which they ended. */
async function order(turns: Turns, uses: [name: string, ms: number][]): Promise<string[]> {
  const ended: string[] = []
  const work = ([name, ms]: [string, number]) =>
    asSender({ name, limitMs: 1000 }, () => turns.take(() => sleep(ms))).then(() => ended.push(name))
  await Promise.all(uses.map(work))
  return ended
}

test('one sender with much to do holds up nobody else', async () => {
  const turns = new Turns(1, 0)
  const flood = Array.from({ length: 5 }, (): [string, number] => ['flood', 60])
  // The first `flood` turn starts before anybody else is in the queue. After it both senders count
  // as long, so the lower use decides: 0 ms against about 60.
  expect(await order(turns, [...flood, ['till', 1], ['till', 1], ['till', 1]])).toEqual([
    'flood',
    ...['till', 'till', 'till'],
    ...Array(4).fill('flood'),
  ])
})

test('heavy use leaves connections free', async () => {
  const turns = new Turns(6, 2)
  const flood = Array.from({ length: 12 }, (): [string, number] => ['flood', 300])
  const running = order(turns, flood)
  const began = performance.now()
  // With 6 - 2 = 4 turns running, `flood` is heavy and gets no more, so two connections are free.
  await order(turns, [['till', 1]])
  expect(performance.now() - began).toBeLessThan(250)
  expect(await running).toHaveLength(12)
})

test('they stay free for a busy till, however long heavy use has waited for them', async () => {
  const turns = new Turns(6, 2)
  await order(turns, [['till', 150]])
  const running = order(turns, Array(6).fill(['flood', 1200]))
  // The two uses left waiting are overdue after 500 ms, but `next` drops heavy senders before it
  // looks for overdue ones.
  await sleep(700)
  const began = performance.now()
  await order(turns, [['till', 1]])
  expect(performance.now() - began).toBeLessThan(350)
  await running
})

test('a busy till goes before searches that take long, however many people search', async () => {
  const turns = new Turns(1, 0)
  // These turns bring its longest from the assumed 60 ms down to about 10, while newcomers still
  // count as long.
  await order(turns, Array(15).fill(['till', 10]))
  const searches = ['ada', 'ben', 'cleo'].map((name): [string, number] => [name, 60])
  expect(await order(turns, [...searches, ['till', 10]])).toEqual(['till', 'ada', 'ben', 'cleo'])
})

test('a busy till goes before newcomers, also when they have waited for long', async () => {
  const turns = new Turns(1, 0)
  await order(turns, Array(5).fill(['till', 5]))
  const ended: string[] = []
  let sale: Promise<unknown> | undefined
  const sell = () => order(turns, [['till', 5]]).then(() => ended.push('till'))
  const search = async (name: string) => {
    await order(turns, [[name, 20]])
    ended.push(name)
    // After 30 turns of 20 ms the remaining visitors have waited for over 500 ms. Each newcomer's
    // turn sets `longEnded` again, which keeps them from going first one after another.
    if (ended.length === 30) sale = sell()
  }
  await Promise.all(Array.from({ length: 50 }, (_, n) => search(`visitor ${n}`)))
  await sale
  // One of them is let in for having waited, and one may have begun before.
  expect(ended.indexOf('till')).toBeLessThan(33)
})

test('a long sale goes before work that takes one short turn after another', async () => {
  const turns = new Turns(1, 0)
  await order(turns, [['sale', 80]])
  // Of these 1600 ms more than 1000 are still remembered, so `work` counts as long too, and the
  // lower use of `sale` decides.
  await order(turns, Array(80).fill(['work', 20]))
  const ended = await order(turns, [
    ['work', 20],
    ['work', 20],
    ['sale', 80],
  ])
  // One turn may have begun before.
  expect(ended.indexOf('sale')).toBeLessThan(2)
})

test('a request goes before background work, also after its sender has used much', async () => {
  const turns = new Turns(1, 0)
  await order(turns, Array(80).fill(['owner', 20]))
  // Outside `asSender` the use is the program's, with weight 10: ten turns count as about 2000 ms,
  // more than the owner's.
  const workInBackground = () => turns.take(() => sleep(20))
  for (let turn = 0; turn < 10; turn++) await workInBackground()
  const ended: string[] = []
  await Promise.all([
    ...Array.from({ length: 5 }, () => workInBackground().then(() => ended.push('work'))),
    order(turns, [['owner', 1]]).then(() => ended.push('owner')),
  ])
  // One turn may have begun before.
  expect(ended.indexOf('owner')).toBeLessThan(2)
})

test('a response leaves before a long turn of somebody else begins', async () => {
  const turns = new Turns(1, 0)
  await order(turns, [['search', 100]])
  let answered = false
  const till = { name: 'till', limitMs: 1000, isAnswered: () => answered }
  const sale = asSender(till, () => turns.take(() => sleep(1)))
  void sale.then(async () => {
    // This is less than the 20 ms for which `pause` waits for a response.
    await sleep(5)
    answered = true
  })
  expect(await asSender({ name: 'search', limitMs: 1000 }, () => turns.take(async () => answered))).toBe(true)
})
