/*
 * Leaves the provisioning of starter specification templates to the `owner` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  provision_spec_templates: 'owner',
} satisfies Procedures
