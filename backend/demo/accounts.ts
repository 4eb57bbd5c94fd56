/*
 * Stops the well-known demo password from working once other machines can reach the program, and
 * words the sign-in hint for a start. Both exported functions begin with the same lookup, which
 * picks accounts by the emails in DEMO_PEOPLE. The guard then tests the stored hashes, so it acts
 * only on accounts that still accept the published password.
 */
import { hashPassword, matchesPassword } from '../server/auth/passwords.ts'
import type { Backend } from '../server/backend.ts'
import { DEFAULT_DEMO_PASSWORD, isLoopback, isPublished, StartError } from '../server/settings.ts'
import { DEMO_PEOPLE } from './known.ts'

/**
 * The inner join leaves out users without a row in auth.accounts, so a database without demo
 * accounts gives an empty list.
 */
async function demoAccountsIn({ database }: Backend) {
  return database.query<{ id: string; email: string; password_hash: string | null }>(
    `select u.id, u.email, a.password_hash from users u join auth.accounts a on a.id = u.id where u.email = any ($1::text[])`,
    [Object.values(DEMO_PEOPLE).map((person) => person.email)],
  )
}

/**
 * Takes the published password from the demo accounts where the settings name another one, and refuses to open the
 * program to other machines while they keep it.
 */
export async function guardDemoAccounts(backend: Backend): Promise<void> {
  const { demoPassword, host, publicUrl } = backend.settings
  // Spares a purely local start with the default password the query and the hash checks.
  if (demoPassword === DEFAULT_DEMO_PASSWORD && isLoopback(host) && !isPublished(backend.settings)) return
  const accounts = await demoAccountsIn(backend)
  const arePublished = await Promise.all(
    accounts.map((account) => matchesPassword(DEFAULT_DEMO_PASSWORD, account.password_hash)),
  )
  const open = accounts.filter((_, n) => arePublished[n])
  if (!open.length) return
  if (demoPassword === DEFAULT_DEMO_PASSWORD) {
    const opener = isLoopback(host) ? `PUBLIC_URL ${publicUrl}` : `HOST ${host}`
    throw new StartError(
      `${opener} opens the program to other machines, but its demo accounts keep their published password. Set DEMO_PASSWORD.`,
    )
  }
  // One hash serves every account found. Accounts that already have a different password are not
  // in the list and keep theirs.
  const hash = await hashPassword(demoPassword)
  await backend.database.query('update auth.accounts set password_hash = $1 where id = any ($2::uuid[])', [
    hash,
    open.map((account) => account.id),
  ])
}

/** What to say of the demo accounts at a start; nothing where there are none. */
export async function describeDemoAccounts(backend: Backend): Promise<string[]> {
  const presentEmails = new Set((await demoAccountsIn(backend)).map((account) => account.email))
  // The lines follow the order of DEMO_PEOPLE, not that of the query. Emails shorter than 22
  // characters are padded so that the descriptions line up.
  const lines = Object.values(DEMO_PEOPLE)
    .filter(({ email }) => presentEmails.has(email))
    .map(({ email, does }) => `  ${email.padEnd(22)}${does}`)
  if (!lines.length) return []
  const password =
    backend.settings.demoPassword === DEFAULT_DEMO_PASSWORD
      ? `the password "${DEFAULT_DEMO_PASSWORD}"`
      : 'the password in DEMO_PASSWORD'
  return [`Sign in to the demo shop with ${password}:`, ...lines]
}
