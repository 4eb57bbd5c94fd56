/** Writes a failure to the console by its stack alone: a database's error also holds the values that were sent. */
export function logFailure(where: string, failure: unknown): void {
  console.error(`${where}:`, failure instanceof Error ? failure.stack : 'a failure that is no error')
}
