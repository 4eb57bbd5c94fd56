/*
 * Adds, refreshes or removes an agency's own domains, for members who may change its branding.
 */
import { z } from 'zod'
import { agencyOfCaller } from '../server/agencies/agency-of-caller.ts'
import { addDomain, refreshDomain, removeDomain } from '../server/agencies/domains.ts'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, parseBody } from '../server/edge-function.ts'

/**
 * Trimmed and put in lower case before the pattern is tested, so ' App.Example.com ' is stored as
 * 'app.example.com'. The last part must begin with a letter, which rules out addresses like
 * 10.0.0.1.
 */
const host = z
  .string()
  .trim()
  .toLowerCase()
  .max(245)
  .regex(
    /^([a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z][a-z0-9-]{1,62}$/,
    'Enter a host name like app.example.com.',
  )

const schema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('add'), host }),
  z.object({ action: z.enum(['refresh', 'remove']), domain_id: z.guid() }),
])

const agencyDomains: EdgeFunction = async (call) => {
  // Reads agency_id from the raw body, as the schema below doesn't carry it.
  const agencyId = await agencyOfCaller(call, call.body.agency_id, 'branding', { writing: true })
  const body = parseBody(call, schema)
  // One count for the agency, shared by its members and all three actions.
  await limit(call.backend, `agency domains ${agencyId}`, 100)
  if (body.action === 'add') await addDomain(call.backend, agencyId, body.host)
  else if (body.action === 'refresh') await refreshDomain(call.backend, agencyId, body.domain_id)
  else await removeDomain(call.backend, agencyId, body.domain_id)
  return { success: true }
}

export default agencyDomains
