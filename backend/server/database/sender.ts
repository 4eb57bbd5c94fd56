import { AsyncLocalStorage } from 'node:async_hooks'

/** Whose request is being worked on. */
export interface Sender {
  /** The account; until that is known, the network address. */
  name: string
  /** How long a statement or transaction of the embedded database may take: everybody else waits for it. */
  limitMs: number
  /** How many times its use of the database counts, where others want their turn; once if not given. */
  weight?: number
  /** Whose part of a nearly full disk it takes, if not the account's. */
  writesAs?: string
  /** Whether the response has left, where one is awaited. */
  isAnswered?: () => boolean
}

const senders = new AsyncLocalStorage<Sender>()

/**
 * What the program does of its own accord has all the time that it needs, but nobody looks on: it soon lets people go first,
 * also those who have asked for much themselves.
 */
const PROGRAM: Sender = { name: '', limitMs: Number.POSITIVE_INFINITY, weight: 10 }

export const currentSender = (): Sender => senders.getStore() ?? PROGRAM

/** All use that the work makes of the database counts as this sender's. */
export const asSender = <T>(sender: Sender, work: () => T): T => senders.run({ ...sender }, work)

/** Says more about the sender of the present request, once it is known. */
export function identifySender(details: Partial<Sender>): void {
  const sender = senders.getStore()
  if (sender) Object.assign(sender, details)
}
