import { randomBytes } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import type { Mail } from '../backend.ts'
import type { Settings } from '../settings.ts'

export const outboxFolder = (settings: Pick<Settings, 'dataDir'>) => join(settings.dataDir, 'outbox')

/** Puts every mail into the outbox folder, and hands it to the mail server when one is configured. */
export function createMailer(settings: Settings): (mail: Mail) => Promise<void> {
  const folder = outboxFolder(settings)
  const sender = settings.mailFrom ?? `no-reply@${new URL(settings.publicUrl).hostname}`
  const composer = createTransport({ streamTransport: true, buffer: true })
  const server = settings.smtpUrl ? createTransport(settings.smtpUrl) : null
  return async ({ fromName = 'Merovant', ...mail }) => {
    const message = { ...mail, from: { name: fromName, address: sender }, date: new Date() }
    const { message: raw, envelope } = await composer.sendMail(message)
    const name = `${message.date.toISOString().replace(/\D/g, '')}-${randomBytes(4).toString('hex')}.eml`
    await mkdir(folder, { recursive: true, mode: 0o700 })
    await writeFile(join(folder, name), raw, { mode: 0o600 })
    await server?.sendMail({ envelope, raw })
  }
}
