/*
 * Checks, as root, how root and another user get along over one data folder. A copied empty
 * database is handed to SERVICE and put through three cases in turn: a command run as root is
 * refused, a start by SERVICE finds the folder locked by this process, and a start after unlocking
 * meets a file that root owns. Each start runs in a process of its own, since giving up root is
 * final.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, chownSync, cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { emptyFolder } from '../../testing/prepare.ts'
import { lockFolder } from './lock.ts'
import { refuseRoot } from './owner.ts'

const SERVICE = 65534

// Only root can become another user.
test.skipIf(process.getuid?.() !== 0)(
  'root and the program’s own user don’t lock each other out',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'merovant-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    cpSync(emptyFolder(), join(folder, 'database'), { recursive: true })
    const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    for (const file of ['', ...files]) chownSync(join(folder, file), SERVICE, SERVICE)
    /** What a start by the program's own user says. */
    const start = () => {
      // The group changes first: once setuid has given up root, the process may no longer change
      // its group.
      const program = `
      import { lockFolder } from './backend/server/database/lock.ts'
      import { openDatabase } from './backend/server/database/open-database.ts'
      import { readSettings } from './backend/server/settings.ts'
      process.setgid(${SERVICE})
      process.setuid(${SERVICE})
      if (await lockFolder(process.env.DATA_DIR))
        await openDatabase(readSettings(process.env), () => {}).catch((error) => console.log(error.message))
      else console.log('in use')`
      return execFileSync(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', program], {
        env: { PATH: process.env.PATH, DATA_DIR: folder },
        encoding: 'utf8',
      }).trim()
    }

    // The probe folder that refuseRoot makes beside the database belongs to root, the database to
    // SERVICE, so it throws.
    expect(() => refuseRoot(join(folder, 'database'))).toThrow(/belongs to the user .*chown -R/)
    const unlock = await lockFolder(folder)
    expect(start()).toBe('in use')
    await unlock?.()
    const control = join(folder, 'database/global/pg_control')
    // Owned by root and with mode 600, the file is closed to SERVICE.
    chownSync(control, 0, 0)
    chmodSync(control, 0o600)
    expect(start()).toMatch(new RegExp(`may not change .*${control}.*chown -R`))
  },
)
