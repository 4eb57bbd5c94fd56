/*
 * Plays four updates in a temporary folder and checks which scripts setAsideAssets keeps.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { setAsideAssets } from './client.ts'

const folder = mkdtempSync(join(tmpdir(), 'client-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('a page that slept through several updates still finds its scripts, for a month', () => {
  const [assets, previous] = [join(folder, 'client'), join(folder, 'previous')]
  // Each update fills the assets folder, and setAsideAssets empties it again into the other one.
  function update(...scripts: string[]) {
    mkdirSync(assets, { recursive: true })
    for (const script of scripts) writeFileSync(join(assets, script), '')
    setAsideAssets(assets, previous)
  }
  update('till-1.js', 'shared.js')
  update('till-2.js', 'shared.js')
  update('till-3.js', 'shared.js')
  // shared.js came three times but is there once, as the later file replaces the earlier.
  expect(readdirSync(previous).sort()).toEqual(['shared.js', 'till-1.js', 'till-2.js', 'till-3.js'])
  // One day more than the 30 that files are kept.
  const longAgo = new Date(Date.now() - 31 * 24 * 60 * 60_000)
  utimesSync(join(previous, 'till-1.js'), longAgo, longAgo)
  // Old files are removed only during an update, so it takes another one.
  update('till-4.js')
  expect(readdirSync(previous)).not.toContain('till-1.js')
})
