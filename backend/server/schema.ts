/*
 * Joins the SQL files of the schema folder into one script and runs it. The app.sql file goes
 * first, then the tables of all domains, then their keys and row rules, then their procedures.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Database } from './database.ts'

const FOLDER = resolve(import.meta.dirname, '../schema')
/**
 * The group is non-capturing because split would otherwise add the captured titles to the parts,
 * and a file with two marks would no longer give three.
 */
const MARKS = /^-- == (?:keys and row rules|procedures) ==$/m

/** The schema as three passes over all files, since domains refer to each other in circles. */
export function schemaScript(): string {
  const read = (file: string) => readFileSync(join(FOLDER, file), 'utf8')
  const domains = readdirSync(FOLDER)
    .filter((file) => file.endsWith('.sql') && file !== 'app.sql')
    .sort()
    .map((file) => ({ file, passes: read(file).split(MARKS) }))
  for (const { file, passes } of domains) {
    if (passes.length !== 3)
      throw new Error(`${file} needs its three sections: tables, keys and row rules, procedures`)
  }
  const pass = (n: number) => domains.map((domain) => domain.passes[n]).join('\n')
  return [
    'set check_function_bodies = off;',
    read('app.sql'),
    pass(0),
    pass(1),
    pass(2),
    'reset check_function_bodies;',
  ].join('\n')
}

export async function loadSchema(database: Database): Promise<void> {
  await database.script(schemaScript())
}
