/*
 * Times the monitor's check, run directly on the database, and three requests made with an
 * operator's token. benchStatus hands timeEach functions and not running promises, so nothing
 * starts before it is called.
 */
import { checkStatus } from '../../backend/server/status/monitor.ts'
import { addOperator } from '../../backend/testing/operators.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillStatus from './large-store/status.ts'

/** The monitor and the requests of its pages, with 90 days of checks and 5,000 logged errors. */
export async function benchStatus(): Promise<string[]> {
  const { backend } = await openLargeStore([fillStatus])
  try {
    const { database } = backend
    const client = backend.client((await addOperator(backend)).token)

    // Without throwOnError a refused request would be timed like an answered one.
    return await timeEach({
      'A status check': () => checkStatus(database),
      '30 days of uptime': () => client.rpc('status_daily_uptime').throwOnError(),
      'The busiest stores': () => client.rpc('platform_throttle_metrics').throwOnError(),
      'The error log': () => client.rpc('list_system_errors').throwOnError(),
    })
  } finally {
    await backend.close()
  }
}
