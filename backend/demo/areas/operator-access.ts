import { asUser, type Demo } from '../demo-context.ts'

/** The operator has let one person into the developer portal, which the audit log records. */
export default async function fillOperatorAccess(demo: Demo): Promise<void> {
  const { operator, developer } = demo.people
  await demo.backend.database.query('update users set is_developer = true where id = $1', [developer])
  await asUser(demo, operator, null, (inside) =>
    inside.query(`select app.audit_operator('GRANT_DEVELOPER', 'users', $1)`, [developer]),
  )
}
