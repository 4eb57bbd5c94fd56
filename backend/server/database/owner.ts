import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmdirSync, statSync } from 'node:fs'
import { userInfo } from 'node:os'
import { dirname, join } from 'node:path'
import { StartError } from '../settings.ts'

/** By number where the system has no name for a user, as in some containers. */
export function userName(uid = process.getuid?.()): string {
  try {
    return execFileSync('id', ['-nu', `${uid}`], { encoding: 'utf8', stdio: 'pipe' }).trim()
  } catch {
    return `${uid ?? userInfo().username}`
  }
}

export function belongsToAnother(folder: string, uid = statSync(folder).uid): StartError {
  const owner = userName(uid)
  return new StartError(
    `${folder} belongs to the user ${owner}. Run this as ${owner}. If the program is to run as ${userName()} from now on, give it the folder first: chown -R ${userName()} ${folder}`,
  )
}

/**
 * For commands beside the program. Root may write anywhere, but what it adds to another user's database keeps that user, as
 * whom the program runs, out of it.
 */
export function refuseRoot(database: string): void {
  const { uid } = statSync(database)
  if (process.getuid?.() !== 0 || uid === 0) return
  // Some mounted folders give all files to one user, whoever writes them.
  const written = mkdtempSync(join(dirname(database), '.owner-'))
  const author = statSync(written).uid
  rmdirSync(written)
  if (author === 0) throw belongsToAnother(dirname(database), uid)
}
