/*
 * Opens the manifest of a data export to any signed-in caller.
 */
import type { Procedures } from '../audiences.ts'

export default {
  gdpr_export_manifest: 'signedIn',
} satisfies Procedures
