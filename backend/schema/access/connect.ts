import type { TableAccess } from '../../testing/table-access.ts'

export default {
  mv_connect_applications: { hiddenFromOwner: true },
  mv_connect_clients: { hiddenFromOwner: true },
} satisfies TableAccess
