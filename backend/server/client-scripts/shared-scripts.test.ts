/*
 * Checks against a test database that scripts shared from two build folders can be read back by
 * name, whichever folder they came from.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { sharedScript, shareScripts } from './shared-scripts.ts'

test('a process finds the scripts of the versions beside it', async () => {
  const backend = await openTestBackend()
  const folders = ['old', 'new'].map(() => mkdtempSync(join(tmpdir(), 'merovant-')))
  onTestFinished(async () => {
    await backend.close()
    for (const folder of folders) rmSync(folder, { recursive: true })
  })
  const [old = '', recent = ''] = folders
  // The same name in both folders makes the two calls below compete for one row, which must not
  // fail either of them.
  for (const folder of folders) writeFileSync(join(folder, 'same-1.css'), 'body {}')
  // The umlaut would come back garbled if packing or the base64 transport damaged the bytes.
  writeFileSync(join(old, 'till-1.js'), 'export default "Käse"')
  writeFileSync(join(recent, 'till-2.js'), 'export default 2')
  await Promise.all(folders.map((folder) => shareScripts(backend, folder)))
  // Sharing a folder again meets names that are already stored, and must leave their content as it
  // was.
  await shareScripts(backend, old)

  const read = async (name: string) => {
    const packed = await sharedScript(backend, name)
    return packed && gunzipSync(packed).toString()
  }
  expect(await Promise.all(['same-1.css', 'till-1.js', 'till-2.js', 'till-3.js'].map(read))).toEqual([
    'body {}',
    'export default "Käse"',
    'export default 2',
    undefined,
  ])
})
