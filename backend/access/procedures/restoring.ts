/*
 * Lets the `till` list restorable rows; deleting and restoring need `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  list_restorable_rows: 'till',
  restore_row: 'owner',
  soft_delete_row: 'owner',
} satisfies Procedures
