/*
 * Gives the agency its own apps, extensions and integrations. The one exception is
 * `store_hidden_providers`, which is tried as the people of a client store, so the agency isn't
 * its keeper.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_api_client_get: 'agency',
  agency_connect_client_create: 'agency',
  agency_connect_client_rotate_secret: 'agency',
  agency_connect_client_set_active: 'agency',
  agency_connect_clients_list: 'agency',
  agency_extension_upsert: 'agency',
  agency_integration_config_delete: 'agency',
  agency_integration_config_set: 'agency',
  list_agency_custom_fields: 'agency',
  list_agency_extensions: 'agency',
  list_agency_integrations: 'agency',
  store_hidden_providers: 'client',
  write_agency_integration_secret: 'agency',
} satisfies Procedures
