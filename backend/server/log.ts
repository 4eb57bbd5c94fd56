/** Writes a failure to the console by its stack alone: a database's error also holds the values that were sent. */
export function logFailure(source: string, failure: unknown): void {
  console.error(`${source}:`, failure instanceof Error ? failure.stack : 'a failure that is no error')
}

/** A log that can't be written, on a full disk or to a reader that is gone, is no reason to close every till. */
export function outliveLog(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
}
