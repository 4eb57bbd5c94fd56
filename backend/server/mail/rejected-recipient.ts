/**
 * Whether the mail server refused the address for good, so that a retry can't help. One that "relays" nothing for us refuses
 * every address, until its settings or ours are put right.
 */
export function isRejectedRecipient(failure: unknown): boolean {
  const { command, responseCode, response } = Object(failure)
  return command === 'RCPT TO' && responseCode >= 550 && !/relay/i.test(response)
}
