/*
 * Keeps message threads, their read marks and their figures with `owner`.
 */
import type { Procedures } from '../audiences.ts'

export default {
  convert_inquiry_to_thread: 'owner',
  get_messaging_stats: 'owner',
  mark_thread_read: 'owner',
} satisfies Procedures
