/**
 * Whether the mail server refused the address for good, so that a retry can't help. One that relays nothing for us, or wants
 * a login first, refuses every address, until its settings or ours are put right.
 */
export function isRejectedRecipient(failure: unknown): boolean {
  const { command, responseCode, response } = Object(failure)
  if (command !== 'RCPT TO' || !(responseCode >= 550)) return false
  const words = String(response).replace(/\S+@\S+/g, '')
  // 5.1 is said of addresses alone, as in "User unknown in relay recipient table".
  return /\b5\.1\.\d/.test(words) || !/relay|authenticat/i.test(words)
}
