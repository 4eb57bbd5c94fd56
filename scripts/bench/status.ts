import { checkStatus } from '../../backend/server/status/monitor.ts'
import { openTestBackend } from '../../backend/testing/backend.ts'
import { addOperator } from '../../backend/testing/operators.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openShop } from '../../backend/testing/shops.ts'
import fillStatus from './large-store/status.ts'

/** The monitor and the requests of its pages, with 90 days of checks and 5,000 logged errors. */
export async function benchStatus(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const { database } = backend
    await fillStatus({ database, storeId: (await openShop(backend, 'Bench')).id })
    await database.script('analyze')
    const client = backend.client((await addOperator(backend)).token)
    await client.rpc('platform_get_throttle_config').throwOnError()

    const lines = []
    for (const [name, work] of Object.entries({
      'A status check': () => checkStatus(database),
      '30 days of uptime': () => client.rpc('status_daily_uptime').throwOnError(),
      'The busiest stores': () => client.rpc('platform_throttle_metrics').throwOnError(),
      'The error log': () => client.rpc('list_system_errors').throwOnError(),
    })) {
      const began = performance.now()
      await work()
      lines.push(`${name}: ${Math.round(performance.now() - began)} ms`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
