/*
 * Admits cashiers beside the owner, so refusing them is a fault.
 */
import type { Procedures } from '../audiences.ts'

export default {
  log_audit_event: 'till',
} satisfies Procedures
