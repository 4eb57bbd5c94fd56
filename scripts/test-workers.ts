/** `TEST_WORKERS` bounds the processes that a test run works in at once; unset, each runner chooses. */
export function testWorkers(): number | undefined {
  const workerCount = process.env.TEST_WORKERS
  if (!workerCount) return undefined
  if (!/^[1-9]\d*$/.test(workerCount))
    throw new Error(`TEST_WORKERS must be a whole number from 1 up, not "${workerCount}".`)
  return Number(workerCount)
}
