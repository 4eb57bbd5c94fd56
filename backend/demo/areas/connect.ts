/*
 * Takes one Connect application from request to client with a secret, and leaves a second one as
 * it was filed. The steps build on each other: the user becomes a developer, files both
 * applications, one is approved and copied into a client, and only then is a secret issued for
 * that client.
 */
import { keepPendingSecret } from '../../server/connect/pending-secret.ts'
import { asUser, type Demo } from '../demo-context.ts'

/** A developer with one approved application, whose secret still waits to be seen, and one under review. */
export default async function fillConnect(demo: Demo): Promise<void> {
  const { backend, people } = demo
  await backend.database.query('update users set is_developer = true where id = $1', [people.builder])
  // Filed as the developer, not with the backend's own connection, and with null for the store
  // because an application belongs to a user.
  await asUser(demo, people.builder, null, (inside) =>
    inside.query(
      `insert into mv_connect_applications (applicant_user_id, applicant_email, app_name, description, website,
         country, redirect_uris, requested_scopes)
       values ($1, '', 'Shelf Sync', 'Keeps a catalogue in step with a warehouse system.', 'https://shelfsync.example',
           'Kenya', '{http://localhost:3000/callback}', '{read,write,orders:read,pricing:read,store:read}'),
         ($1, '', 'Review Booster', 'Asks customers for a review after their order.', 'https://reviewbooster.example',
           'Kenya', '{https://reviewbooster.example/callback}', '{orders:read,customers:read,reviews:read}')`,
      [people.builder],
    ),
  )
  // One statement approves the application and builds the client from the returned row, so the
  // client's scopes and redirect addresses are exactly those requested.
  await backend.database.query(
    `with approved as (
       update mv_connect_applications set status = 'approved' where app_name = 'Shelf Sync' returning *)
     insert into mv_connect_clients (client_id, applicant_user_id, name, description, website, country,
       redirect_uris, allowed_scopes)
     select 'shelf-sync', applicant_user_id, app_name, description, website, country, redirect_uris, requested_scopes
     from approved`,
  )
  const [row] = await backend.database.query(`select app.issue_client_secret('shelf-sync') as issued`)
  // The issued secret is handed on at once, so that the developer can still be shown it later.
  await keepPendingSecret(backend, row?.issued)
}
