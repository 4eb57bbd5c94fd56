/*
 * Runs a child process whose error output goes to a full device, and checks that it lives on after
 * failed log writes.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, openSync } from 'node:fs'
import { expect, test } from 'vitest'

const FULL = '/dev/full'

test.runIf(existsSync(FULL))('the program goes on when the disk of its log is full', async () => {
  // The timer leaves the write errors time to surface before the last line.
  const program = `
    import { logFailure, outliveLog } from './backend/server/log.ts'
    outliveLog()
    for (let line = 0; line < 3; line++) logFailure('job', new Error('Disk full'))
    setTimeout(() => console.log('still there'), 50)`
  const child = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', program], {
    stdio: ['ignore', 'pipe', openSync(FULL, 'w')],
  })
  let output = ''
  child.stdout?.on('data', (text) => {
    output += text
  })
  // Unlike `exit`, `close` also waits for the output to end.
  await once(child, 'close')
  expect(output).toBe('still there\n')
})
