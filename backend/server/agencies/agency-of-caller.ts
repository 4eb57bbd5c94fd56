import { type EdgeCall, requireUserId } from '../edge-function.ts'
import { isUuid } from '../uuid.ts'

export type AgencySection = 'merchants' | 'integrations' | 'branding' | 'team' | 'support'

/** Returns the agency's id if the caller may read that section of it, or with `writing` change it. */
export async function agencyOfCaller(
  call: EdgeCall,
  agencyId: unknown,
  section: AgencySection,
  { writing = false } = {},
): Promise<string> {
  requireUserId(call)
  await call.asCaller((inside) =>
    inside.query('select app.require_agency($1, $2, $3)', [
      isUuid(agencyId) ? agencyId : null,
      section,
      writing,
    ]),
  )
  return String(agencyId)
}

/** The agency that the console shows the caller, their oldest, for requests that name none. */
export async function operatedAgencyId(call: EdgeCall): Promise<string | undefined> {
  const [agency] = await call.backend.database.query<{ id: string }>(
    `select a.id from agencies a join agency_members m on m.agency_id = a.id
     where m.user_id = $1 and m.status = 'active' order by a.created_at limit 1`,
    [requireUserId(call)],
  )
  return agency?.id
}
