import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Action, EdgeCall } from '../edge-function.ts'

/** The default export of `notifications/TYPE.ts`: one type of mail that a store's staff can have sent. */
export interface EmailNotification extends Action {
  /** Validates `call.body` and sends the mail. What it returns is the function's answer. */
  send(call: EdgeCall, storeId: string): Promise<unknown>
}

const FOLDER = join(import.meta.dirname, 'notifications')

/** The type "return_approved" is the file `return-approved.ts`. */
export async function findEmailNotification(type: string): Promise<EmailNotification | null> {
  const file = readdirSync(FOLDER).find(
    (name) => /^[a-z-]+\.ts$/.test(name) && name === `${type.replaceAll('_', '-')}.ts`,
  )
  return file ? (await import(pathToFileURL(join(FOLDER, file)).href)).default : null
}
