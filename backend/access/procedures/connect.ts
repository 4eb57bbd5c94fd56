/*
 * Splits the connect calls: a `builder` handles the client's secret, an `operator` decides on
 * applications and clients, and `connect_agency_mark` is for `client`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  connect_agency_mark: 'client',
  dev_application_approve: 'operator',
  dev_application_reject: 'operator',
  dev_client_ack_secret: 'builder',
  dev_client_rotate_secret: 'builder',
  dev_client_set_active: 'operator',
  dev_client_update: 'operator',
  get_my_connect_pending_secret: 'builder',
} satisfies Procedures
