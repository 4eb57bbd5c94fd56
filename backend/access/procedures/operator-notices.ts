/*
 * Opens broadcasts to `agency`, from the saved draft to the sending.
 */
import type { Procedures } from '../audiences.ts'

export default {
  broadcast_audience_count: 'agency',
  broadcast_begin_send: 'agency',
  broadcast_list: 'agency',
  broadcast_save: 'agency',
} satisfies Procedures
