// npm start: runs client and backend in this process. With --dev the client is served from its sources, and the
// server restarts when the backend changes.
import { spawn } from 'node:child_process'
import { ensureClient } from './client.ts'
import { endWithNpm } from './end-with-npm.ts'

endWithNpm()
if (process.argv.includes('--dev')) {
  const watcher = spawn(
    process.execPath,
    [
      'node_modules/tsx/dist/cli.mjs',
      'watch',
      '--clear-screen=false',
      '--include=backend/**/*',
      'scripts/dev-server.ts',
      '--dev',
    ],
    { stdio: 'inherit' },
  )
  // Ctrl-C reaches the watcher from the terminal itself; told twice it would kill the server in mid-write.
  process.on('SIGINT', () => {})
  process.on('SIGTERM', () => watcher.kill())
  watcher.on('exit', (code) => process.exit(code ?? 0))
} else {
  const clientBuilt = ensureClient()
  const { start } = await import('../backend/server/start.ts')
  start(clientBuilt)
}
