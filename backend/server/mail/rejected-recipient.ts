/** Whether the mail server refused the address for good, so that a retry can't help. */
export function isRejectedRecipient(failure: unknown): boolean {
  const { command, responseCode } = Object(failure)
  return command === 'RCPT TO' && responseCode >= 550
}
