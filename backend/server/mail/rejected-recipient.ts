/**
 * Whether the mail server refused the address for good, so that a retry can't help. One that relays nothing for us, wants a
 * login first or doesn't take our own address refuses every other, until its settings or ours are put right.
 */
export function isRejectedRecipient(failure: unknown): boolean {
  const { command, responseCode, response } = Object(failure)
  if (command !== 'RCPT TO' || !(responseCode >= 550)) return false
  const words = String(response).replace(/\S+@\S+/g, '')
  // These are said of recipients alone, as in "User unknown in relay recipient table".
  if (/\b5\.1\.[0-6]\b/.test(words)) return true
  // A port for logins says to whoever hasn't one "554 5.7.1 Recipient address rejected: Access denied".
  return !/relay|authenticat|sender (address|verify)|client host|5\.7\.\d.*access denied/i.test(words)
}
