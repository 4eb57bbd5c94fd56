/*
 * Sets select under own for the connect applications and clients.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  mv_connect_applications: { own: ['select'] },
  mv_connect_clients: { own: ['select'] },
} satisfies TableAccess
