/*
 * Lets any signed-in caller ask whether they have an agency session.
 */
import type { Procedures } from '../audiences.ts'

export default {
  has_agency_session: 'signedIn',
} satisfies Procedures
