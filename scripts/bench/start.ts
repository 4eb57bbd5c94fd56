import { join } from 'node:path'
import { openEmbedded } from '../../backend/server/database/embedded.ts'
import { markComplete } from '../../backend/server/database/schema.ts'
import { keepKeys } from '../../backend/server/keys.ts'
import { copyDemo, firstStart, timeStart } from '../bench-folders.ts'
import { ensureBlueprint } from '../blueprint.ts'
import { figure } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillSales from './large-store/sales.ts'

/** How an older version's database differed, and how many seconds longer than usual the first start after it may take. */
const UPDATES = [
  { name: 'a comment', older: '', limit: 1 },
  {
    name: 'a procedure',
    older: `create or replace function app.touch() returns trigger language plpgsql as 'begin return new; end';`,
    limit: 1,
  },
  { name: 'a policy', older: 'alter policy "members read" on sales using (false);', limit: 1 },
  { name: 'a column', older: 'alter table sales drop column user_store_role cascade;', limit: 2 },
]

/** A single start varies by as much as an update may take. */
const STARTS = 3

/** The median of several starts, before each of which the folder is prepared. */
async function timeStarts(folder: string, prepare?: () => Promise<void>): Promise<number> {
  const times: number[] = []
  while (times.length < STARTS) {
    await prepare?.()
    times.push(await timeStart(folder))
  }
  return times.sort((a, b) => a - b)[Math.floor(STARTS / 2)] ?? Number.NaN
}

async function makeOlder(folder: string, changes = ''): Promise<void> {
  const database = await openEmbedded(join(folder, 'database'))
  await database.script(`${changes} update app.installation set schema_hash = 'older'`)
  await database.close()
}

/** With 100,000 sales, after `npm run build`. */
async function timeUpdates(): Promise<string[]> {
  await ensureBlueprint()
  const { backend } = await openLargeStore([fillSales])
  await markComplete(backend.database)
  await backend.database.close()
  const folder = backend.settings.dataDir
  await keepKeys(folder)
  // The rows were filled in without triggers: the first update adds what these keep, once.
  await makeOlder(folder)
  await timeStart(folder)
  const usual = await timeStarts(folder)
  const lines = [`start with 100,000 sales: ${usual.toFixed(1)} s`]
  for (const { name, older, limit } of UPDATES) {
    const took = await timeStarts(folder, () => makeOlder(folder, older))
    lines.push(`an update that changes ${name} takes longer by ${figure(took - usual, limit, 's', 1)}`)
  }
  return lines
}

export async function measureStart(): Promise<string[]> {
  return [
    `first start, with the demo shop: ${figure((await firstStart()).seconds, 20, 's', 1)}`,
    `second start until the page answers: ${figure(await timeStart(await copyDemo()), 3, 's', 1)}`,
    ...(await timeUpdates()),
  ]
}
