/** Rows of the platform's own store, such as marketplace shoppers, have no merchant's name. */
export const storeLabel = (row: { store_name: string | null; store_id: string | null }) =>
  row.store_name ?? (row.store_id ? `${row.store_id.slice(0, 8)}…` : '—')
