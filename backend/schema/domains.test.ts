/*
 * Checks that each SQL file in this folder is named after a domain, or after a domain plus a
 * hyphen and more; the domains are the folder names under three source folders and a short list of
 * shared ones.
 */
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'

const ROOT = resolve(import.meta.dirname, '../..')
const DOMAINS = ['src', 'src/features', 'backend/server'].flatMap((folder) =>
  readdirSync(join(ROOT, folder), { withFileTypes: true }).flatMap((one) =>
    one.isDirectory() ? one.name : [],
  ),
)
/** What several domains share. */
const SHARED = ['activity-log', 'app', 'marketplace', 'platform', 'restoring', 'rights', 'sales']

test('each schema file has the name of a domain, or of a part of one behind a hyphen', () => {
  const names = readdirSync(import.meta.dirname).flatMap((file) => /^(.+)\.sql$/.exec(file)?.[1] ?? [])
  // With the domain `sales`, the name `sales-returns` passes on its hyphen, while `salesreturns`
  // is a stray unless a folder has that name.
  const strays = names.filter(
    (name) => ![...DOMAINS, ...SHARED].some((domain) => name === domain || name.startsWith(`${domain}-`)),
  )
  expect(strays).toEqual([])
})
