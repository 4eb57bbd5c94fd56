/** The local parts of the mailboxes that operators answer contact messages from. The backend reads this too. */
export const REPLY_MAILBOXES = [
  'support',
  'sales',
  'partnerships',
  'security',
  'billing',
  'info',
  'noreply',
] as const
