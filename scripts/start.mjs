// npm start: does the set-up that is missing, then runs client and backend in this process.
// With --dev the client is served from its sources and the server restarts when the backend changes.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { ensureClient } from './client.mjs'
import { ensurePackages, ROOT } from './packages.mjs'

const dev = process.argv.includes('--dev')
ensurePackages()
process.chdir(ROOT)
if (dev) {
  const watcher = spawn(
    process.execPath,
    [
      join(ROOT, 'node_modules/tsx/dist/cli.mjs'),
      'watch',
      '--clear-screen=false',
      '--include=backend/**/*',
      'backend/server/main.ts',
      '--dev',
    ],
    { stdio: 'inherit' },
  )
  // Ctrl-C reaches the watcher from the terminal itself; told twice it would kill the server in mid-write.
  process.on('SIGINT', () => {})
  process.on('SIGTERM', () => watcher.kill())
  watcher.on('exit', (code) => process.exit(code ?? 0))
} else {
  ensureClient()
  const { register } = await import('tsx/esm/api')
  register()
  await import('../backend/server/main.ts')
}
