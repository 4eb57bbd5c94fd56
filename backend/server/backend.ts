import type { Database } from './database/database.ts'
import type { Keys } from './keys.ts'
import type { Settings } from './settings.ts'

export interface Mail {
  to: string
  subject: string
  text: string
  html?: string
  /** Who writes, where it is not the platform: a store's or an agency's name. */
  fromName?: string
  /** In place of the platform's address; only one at a domain that the writer has proven to hold. */
  fromAddress?: string
  replyTo?: string
  attachments?: { filename: string; contentType: string; base64: string }[]
}

/** Makes the attempts to send one mail the same message, in the outbox and for the recipient's mail program. */
export interface MailIdentity {
  id: string
  date: Date
}

/** What every endpoint and edge function works with. */
export interface Backend {
  database: Database
  settings: Settings
  keys: Keys
  /** Puts a mail into the outbox, and sends it where a mail server is configured. */
  sendMail(mail: Mail, identity?: MailIdentity): Promise<void>
}
