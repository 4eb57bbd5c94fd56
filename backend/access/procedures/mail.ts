/*
 * Lets an `owner` see the mails that are still waiting.
 */
import type { Procedures } from '../audiences.ts'

export default {
  get_waiting_mails: 'owner',
} satisfies Procedures
