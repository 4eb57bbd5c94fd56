import { accountByEmail } from '../auth/accounts.ts'
import type { Queries } from '../database/database.ts'
import { StartError } from '../settings.ts'

/** Makes an existing account a platform owner, with every capability. Call it inside a transaction. */
export async function appointOperator(inside: Queries, email: string): Promise<void> {
  const account = await accountByEmail(inside, email.trim().toLowerCase())
  if (!account) throw new StartError(`There is no account for ${email}. Register it first.`)
  // Anybody can sign up with somebody else's address.
  if (!account.confirmed_at)
    throw new StartError(`${email} is not confirmed. Reset its password from the sign-in page to confirm it.`)
  const activeUsers = await inside.query(
    `update users set is_super_admin = true where id = $1 and status = 'active' returning id`,
    [account.id],
  )
  if (!activeUsers.length) throw new StartError(`The account of ${email} is deactivated.`)
  await inside.query(
    `insert into super_admin_roles (user_id, role, capabilities) values ($1, 'platform_owner', '{all}')
     on conflict (user_id) do update set role = excluded.role, capabilities = excluded.capabilities`,
    [account.id],
  )
}
