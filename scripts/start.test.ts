import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { cp, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'

test('a demo that strangers could sign in to is refused before it is made', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  const program = spawn(process.execPath, ['scripts/run.mjs', 'start'], {
    env: { PATH: process.env.PATH, DATA_DIR: folder, PORT: '0', PUBLIC_URL: 'https://duka.example' },
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  let output = ''
  program.stderr.on('data', (text) => {
    output += text
  })
  expect(await once(program, 'close')).toEqual([1, null])
  expect(output).toMatch(/^PUBLIC_URL .*DEMO_PASSWORD/)
  expect(existsSync(join(folder, 'database'))).toBe(false)
  await rm(folder, { recursive: true })
})

test('a database that is there stays as it is until the client is built', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  await mkdir(join(folder, 'database'))
  // Whoever waits for the build calls `then`.
  const program = `
    import { readdirSync } from 'node:fs'
    import { start } from './backend/server/start.ts'
    start({ then() { console.log(readdirSync(process.env.DATA_DIR + '/database')); process.exit() } })`
  const starting = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', program], {
    env: { PATH: process.env.PATH, DATA_DIR: folder, PORT: '0', DEMO: 'off' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let output = ''
  starting.stdout.on('data', (text) => {
    output += text
  })
  await once(starting, 'close')
  expect(output).toBe('[]\n')
  await rm(folder, { recursive: true })
})

test.skipIf(process.platform === 'win32')(
  'the earlier packages stay if those of an update can’t be installed, or if that is interrupted',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'merovant-'))
    const lockFile = (version: string) => JSON.stringify({ packages: { 'node_modules/tea': { version } } })
    await mkdir(join(folder, 'scripts'))
    await cp('scripts/run.mjs', join(folder, 'scripts/run.mjs'))
    await mkdir(join(folder, 'node_modules'))
    await writeFile(join(folder, 'node_modules/.package-lock.json'), lockFile('1.0.0'))
    await writeFile(join(folder, 'package-lock.json'), lockFile('2.0.0'))
    /** npm deletes what there is, and then the installation fails or is killed with the program that waits for it. */
    async function install(end: string) {
      const npm = `#!/bin/sh\nrm -rf node_modules && mkdir -p node_modules/half\n${end}\n`
      await writeFile(join(folder, 'npm'), npm, { mode: 0o755 })
      const program = spawn(process.execPath, ['scripts/run.mjs', 'start'], {
        cwd: folder,
        env: { PATH: `${folder}:${process.env.PATH}` },
        stdio: 'ignore',
      })
      await once(program, 'close')
      return readdir(join(folder, 'node_modules'))
    }
    expect(await install('exit 1')).toEqual(['.package-lock.json'])
    // Ctrl-C: npm would go on by itself.
    expect(await install('kill -INT $PPID\nsleep 600')).toEqual(['.package-lock.json'])
    expect(await install('kill -9 $PPID')).toEqual(['half'])
    expect(await install('exit 1')).toEqual(['.package-lock.json'])
    await rm(folder, { recursive: true })
  },
)

test.skipIf(process.platform === 'win32')('a program that npm started ends with it', async () => {
  const program = `
    import { endWithNpm } from './scripts/end-with-npm.ts'
    process.on('SIGTERM', () => { console.log('closed'); process.exit() })
    endWithNpm()
    console.log('runs')
    setInterval(() => {}, 1000)`
  // The second command keeps the shell from handing its process over to the first.
  const shell = spawn(
    'sh',
    ['-c', '"$0" --import tsx --input-type=module -e "$1"; exit', process.execPath, program],
    {
      env: { ...process.env, npm_lifecycle_event: 'start' },
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  )
  let output = ''
  shell.stdout.on('data', (text) => {
    output += text
    if (output === 'runs\n') shell.kill('SIGTERM')
  })
  await once(shell.stdout, 'end')
  expect(output).toBe('runs\nclosed\n')
})
