import { randomBytes } from 'node:crypto'
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createTransport } from 'nodemailer'
import type { Backend, MailIdentity } from '../backend.ts'
import { logFailure } from '../log.ts'
import { type Settings, senderAddress } from '../settings.ts'

export const outboxFolder = (settings: Pick<Settings, 'dataDir'>) => join(settings.dataDir, 'outbox')

const KEPT_DAYS = 30

/** Mails are named by their date, so that they sort by age. */
const stampOf = (date: Date) => date.toISOString().replace(/\D/g, '')

/** With the date, since a restored backup gives the ids of jobs out again, and who has seen one drops the new message. */
export const nameOfMail = ({ id, date }: MailIdentity) => `${stampOf(date)}-${id}`

/** Deletes mails that were written more than a month ago. */
export async function pruneOutbox(settings: Pick<Settings, 'dataDir'>, now: Date): Promise<void> {
  const folder = outboxFolder(settings)
  const oldest = stampOf(new Date(now.getTime() - KEPT_DAYS * 24 * 3_600_000))
  for (const name of await readdir(folder).catch(() => []))
    if (/^\d{17}-/.test(name) && name < oldest) await rm(join(folder, name), { force: true })
}

/** Puts every mail into the outbox folder, and hands it to the mail server when one is configured. */
export function createMailer(settings: Settings): Backend['sendMail'] {
  const folder = outboxFolder(settings)
  const sender = senderAddress(settings)
  const composer = createTransport({ streamTransport: true, buffer: true })
  const server = settings.smtpUrl ? createTransport(settings.smtpUrl) : null
  let prunedOn = ''
  /** The daily schedule reaches one of several processes, and each has a folder of its own. */
  async function pruneOnceADay() {
    const now = new Date()
    if (prunedOn === now.toDateString()) return
    prunedOn = now.toDateString()
    await pruneOutbox(settings, now).catch((failure) => logFailure('outbox', failure))
  }
  async function keepFile(name: string, raw: Parameters<typeof writeFile>[1]) {
    await pruneOnceADay()
    await mkdir(folder, { recursive: true, mode: 0o700 })
    // Readers of the folder never see half a mail.
    const part = join(folder, `${name}.part`)
    await writeFile(part, raw, { mode: 0o600 })
    await rename(part, join(folder, `${name}.eml`))
  }
  const send: Backend['sendMail'] = async (
    mail,
    { id, date } = { id: randomBytes(4).toString('hex'), date: new Date() },
  ) => {
    const name = nameOfMail({ id, date })
    const { message: raw, envelope } = await composer.sendMail({
      from: { name: mail.fromName ?? 'Merovant', address: mail.fromAddress ?? sender },
      // As an object, an address that somebody typed can't be read as a list of recipients.
      to: { name: '', address: mail.to },
      replyTo: mail.replyTo && { name: '', address: mail.replyTo },
      subject: mail.subject,
      text: mail.text,
      html: mail.html,
      attachments: mail.attachments?.map(({ filename, contentType, base64 }) => ({
        filename,
        contentType,
        content: Buffer.from(base64, 'base64'),
      })),
      date,
      messageId: `<${name}@${new URL(settings.publicUrl).hostname}>`,
    })
    await keepFile(name, raw).catch((failure) => {
      if (!server) throw failure
      // A full disk must not keep a code from whoever signs in with it.
      logFailure('outbox', failure)
    })
    try {
      await server?.sendMail({ envelope, raw })
    } catch (failure) {
      // Many mail servers refuse senders that are not registered with them, some only once they hear the recipient.
      if (!mail.fromAddress || !(Object(failure).responseCode >= 500)) throw failure
      await send({ ...mail, fromAddress: undefined }, { id, date })
    }
  }
  return send
}
