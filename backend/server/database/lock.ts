import { rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { resolve } from 'node:path'
import { belongsToAnother } from './owner.ts'

/**
 * Locks a data folder for this process; null if another process has locked it. The lock is a listening socket, so the
 * system releases it even if its owner crashes.
 */
export async function lockFolder(folder: string): Promise<(() => Promise<void>) | null> {
  const path = process.platform === 'win32' ? pipeOf(folder) : 'lock'
  // A socket's path may hold 100 characters at most, so it is named from within its folder.
  const within = <T>(work: () => T): T => {
    const before = process.cwd()
    process.chdir(folder)
    try {
      return work()
    } finally {
      process.chdir(before)
    }
  }
  const listen = () =>
    new Promise<(() => Promise<void>) | null>((done, fail) => {
      const server = createServer((caller) => caller.destroy())
      server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? done(null) : fail(error),
      )
      server.once('listening', () => {
        server.unref()
        done(() => new Promise((closed) => within(() => server.close(() => closed()))))
      })
      // Another user who is refused the call would take the lock for a left one.
      within(() => server.listen({ path, writableAll: true }))
    })
  const isAnswered = () =>
    new Promise<boolean>((done) => {
      const caller = within(() => connect(path))
      caller.once('connect', () => {
        caller.destroy()
        done(true)
      })
      caller.once('error', () => done(false))
    })
  try {
    const release = await listen()
    if (release || (await isAnswered())) return release
    await rm(resolve(folder, path), { force: true })
    return await listen()
  } catch (error) {
    throw Object(error).code === 'EACCES' ? belongsToAnother(folder) : error
  }
}

const pipeOf = (folder: string) => `\\\\.\\pipe\\merovant-${Buffer.from(folder).toString('base64url')}`
