/*
 * Reserves reading, approving and reverting an appearance for the agency.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_appearance_approve: 'agency',
  agency_appearance_get: 'agency',
  agency_appearance_revert: 'agency',
} satisfies Procedures
