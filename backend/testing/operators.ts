/*
 * Writes a super admin straight into the test database, user row before role row, and requests a
 * token under the same session id that a verified operator also has in app.operator_sessions.
 */
import { randomUUID } from 'node:crypto'
import type { TestBackend } from './backend.ts'
import { sessionToken } from './shops.ts'

export interface TestOperator {
  id: string
  email: string
  token: string
}

/** A signed-in operator with these capabilities; unless `verified` is false, past the second factor. */
export async function addOperator(
  backend: TestBackend,
  capabilities: string[] = ['all'],
  { verified = true } = {},
): Promise<TestOperator> {
  const { database } = backend
  const [id, session] = [randomUUID(), randomUUID()]
  const email = `operator-${id}@example.test`
  await database.query(
    `insert into users (id, email, name, is_super_admin) values ($1, $2, 'Operator', true)`,
    [id, email],
  )
  // 'all' anywhere in the list makes the role platform_owner; any other list, even an empty one,
  // makes it analyst. The list is stored as given.
  await database.query('insert into super_admin_roles (user_id, role, capabilities) values ($1, $2, $3)', [
    id,
    capabilities.includes('all') ? 'platform_owner' : 'analyst',
    capabilities,
  ])
  const token = await sessionToken(backend, id, 3600, session)
  if (verified)
    await database.query('insert into app.operator_sessions (session_id, user_id) values ($1, $2)', [
      session,
      id,
    ])
  return { id, email, token }
}
