/** `TEST_WORKERS` bounds the processes that a test run works in at once; unset, each runner chooses. */
export function testWorkers(): number | undefined {
  const given = process.env.TEST_WORKERS
  if (!given) return undefined
  if (!/^[1-9]\d*$/.test(given))
    throw new Error(`TEST_WORKERS must be a whole number from 1 up, not "${given}".`)
  return Number(given)
}
