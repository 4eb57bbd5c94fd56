import { openRemote } from '../server/remote.ts'
import { loadSchema } from '../server/schema.ts'

/** The PostgreSQL server that the tests use instead of the embedded database, when one is named. */
export const TEST_SERVER = process.env.TEST_DATABASE_URL || null

const named = (server: string, database: string) => {
  const url = new URL(server)
  url.pathname = database
  return url.href
}

async function administer(server: string, sql: string): Promise<void> {
  const database = await openRemote(server)
  await database.script(sql).finally(() => database.close())
}

/** A database with the present schema that those of the tests are copies of. */
export async function prepareServer(server: string, template: string): Promise<void> {
  await administer(server, `drop database if exists ${template}`)
  await administer(server, `create database ${template}`)
  const database = await openRemote(named(server, template))
  await loadSchema(database).finally(() => database.close())
}

/** A fresh copy, and what removes it once it is closed. */
export async function openServerCopy(server: string, template: string) {
  const name = `${template}_${process.pid}_${Date.now().toString(36)}`
  await administer(server, `create database ${name} template ${template}`)
  return {
    database: await openRemote(named(server, name)),
    remove: () => administer(server, `drop database ${name} with (force)`),
  }
}
