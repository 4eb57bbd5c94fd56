import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

const listClosedStores = async () => unwrap(await backendClient.rpc('list_closed_stores_of_applicants', {}))

export type ClosedStore = Awaited<ReturnType<typeof listClosedStores>>[number]

/** In one load with the applications, so that none is shown without its warning. */
export async function withClosedStores<Application extends { id: string }>(applications: Application[]) {
  const closedStores = applications.length > 0 ? await listClosedStores() : []
  return applications.map((application) => ({
    ...application,
    closed_stores: closedStores.filter(({ application_id }) => application_id === application.id),
  }))
}
