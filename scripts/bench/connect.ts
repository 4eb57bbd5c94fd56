/*
 * Measures the operator's review queue with many applications in it. An operator is added first,
 * because the bulk rows name that user as the applicant and the requests use the same token.
 */
import { addOperator } from '../../backend/testing/operators.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'

/** The first page of the operator's review queue, with 5,000 applications of which 100 are pending. */
export async function benchConnect(): Promise<string[]> {
  const { backend } = await openLargeStore()
  try {
    const { id, token } = await addOperator(backend)
    // Every fiftieth row is pending: 50, 100 and so on to 5,000, which makes 100.
    await backend.database.query(
      `insert into mv_connect_applications (applicant_user_id, applicant_email, app_name, status, redirect_uris, requested_scopes)
       select $1, '', 'App ' || n, case when n % 50 = 0 then 'pending' else 'approved' end,
         '{https://app.example/callback}', app.connect_scopes() from generate_series(1, 5000) n`,
      [id],
    )
    // A function, so that each call builds its own request and the status filter stays on one of
    // them. The id settles the order of rows with equal creation times.
    const all = () =>
      backend
        .client(token)
        .from('mv_connect_applications')
        .select('*', { count: 'exact' })
        .order('created_at', { ascending: false })
        .order('id')
        .range(0, 24)
    return await timeEach({ Pending: all().eq('status', 'pending'), All: all() })
  } finally {
    await backend.close()
  }
}
