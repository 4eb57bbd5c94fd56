/**
 * Whether the mail server refused the address for good, so that a retry can't help. One that relays nothing for us, wants a
 * login first or doesn't take our own address refuses every other, until its settings or ours are put right.
 */
export function isRejectedRecipient(failure: unknown): boolean {
  const { command, responseCode, response } = Object(failure)
  if (command !== 'RCPT TO' || !(responseCode >= 550)) return false
  const words = String(response).replace(/\S+@\S+/g, '')
  // These are said of recipients alone, as in "User unknown in relay recipient table".
  return /\b5\.1\.[0-6]\b/.test(words) || !/relay|authenticat|sender address/i.test(words)
}
