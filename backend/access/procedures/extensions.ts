/*
 * Gives an agency's `client` the calls on the agency's extensions.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_extension_install: 'client',
  agency_extension_set_enabled: 'client',
  store_available_agency_apps: 'client',
} satisfies Procedures
