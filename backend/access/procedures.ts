/*
 * Gathers the entries of all files in one folder and replaces each audience's name with its rules.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { type Audience, audienceOf, type Procedures } from './audiences.ts'

const FOLDER = join(import.meta.dirname, 'procedures')

/** Every procedure that clients can call, with whom it is for. */
export async function loadProcedures(): Promise<[name: string, audience: Audience][]> {
  // Imports every file in the folder, so each must have a default export of entries.
  const domains: { default: Procedures }[] = await Promise.all(
    readdirSync(FOLDER).map((file) => import(join(FOLDER, file))),
  )
  return domains
    .flatMap((domain) => Object.entries(domain.default))
    .map(([name, audience]): [string, Audience] => [name, audienceOf(audience)])
}
