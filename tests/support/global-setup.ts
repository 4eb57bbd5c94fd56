import { openServerPool } from './servers.ts'

/** Runs the built program for the end-to-end tests; returns the teardown. */
export default async function setUp(): Promise<() => Promise<void>> {
  process.env.OUTBOUND_LOOPBACK = 'on'
  process.env.MPESA_SENDERS = '127.0.0.1 ::1'
  return openServerPool()
}
