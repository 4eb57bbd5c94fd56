/*
 * Checks how a letter is rendered, and what the mailer does with the result: it writes a file to
 * the outbox and, if a mail server is configured, hands the mail to that too. The page that shows
 * the outbox and the pruning of old files are tested on the same folder. No database is needed:
 * settingsFor gives a test its own data folder, which is deleted afterwards, and a small server on
 * a local port plays the mail server.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { Backend } from '../backend.ts'
import { fillTemplate } from '../messages/templates.ts'
import { readSettings } from '../settings.ts'
import { createMailer, pruneOutbox } from './mail.ts'
import { renderMail } from './mail-template.ts'
import { outboxRoutes } from './outbox.ts'

const folders: string[] = []
afterEach(async () => {
  // splice(0) hands over the folders and empties the list in one step, so the next test doesn't
  // delete them again.
  for (const folder of folders.splice(0)) await rm(folder, { recursive: true })
})

/**
 * Without SMTP_URL in `env` the mails just go to the outbox.
 */
async function settingsFor(env: Record<string, string> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'merovant-mail-'))
  folders.push(folder)
  return readSettings({ DATA_DIR: folder, ...env })
}

/**
 * The sender, subject and link hold &, <, > and quotes, which have to be escaped in HTML.
 */
const letter = renderMail({
  to: 'ada@mail.example',
  from: 'Ada & Söhne',
  subject: 'Your <new> code',
  text: ['Hello'],
  code: '012345',
  button: { label: 'Open', url: 'https://shop.example/join?a=1&b="2"' },
})

// White on the yellow #FACC15 falls below a contrast of 3, so its text turns dark. A value that
// isn't "#rrggbb" gives way to the default colour, or it could end the style attribute and add
// markup.
test.each([
  ['#0F766E', '#0F766E', '#ffffff'],
  ['#FACC15', '#FACC15', '#0b0e14'],
  ['red"><script>', '#2563eb', '#ffffff'],
  [null, '#2563eb', '#ffffff'],
])("an agency's colour %s makes the button %s, and its text %s", (accent, colour, ink) => {
  const button = { label: 'Open', url: 'https://shop.example' }
  const { html } = renderMail({
    to: 'ada@mail.example',
    from: 'Teal',
    subject: 'Join',
    text: [],
    button,
    accent,
  })
  expect(html).toContain(`background:${colour};color:${ink};`)
})

test('facts stand in a table, and a name ends a sentence once', () => {
  // The second line has two colons. The last one separates the amount, so the label is "1 × Kenya:
  // A History" and the value "KES 900".
  const facts = '2 × Kikoi <L>: KES 2,500\n1 × Kenya: A History: KES 900\nTotal: KES 3,400'
  // "Ltd.." loses a stop while "Wait..." keeps its three. "Note: one line" looks like a fact but
  // stands alone, so it stays a paragraph and adds no cell below.
  const { html = '', text } = renderMail({
    to: 'ada@mail.example',
    from: 'Kiln',
    subject: 'Order',
    text: ['We closed Kiln Works Ltd.. Wait...', facts, 'Note: one line'],
  })
  expect(text).toContain(`We closed Kiln Works Ltd. Wait...\n\n${facts}`)
  expect(html.match(/<td[^>]*>[^<]+/g)?.map((cell) => cell.replace(/.*>/, ''))).toEqual([
    '2 × Kikoi &lt;L&gt;',
    'KES 2,500',
    '1 × Kenya: A History',
    'KES 900',
    'Total',
    'KES 3,400',
  ])
})

test('a mail becomes a file for its owner only, and shows on the page for this machine only', async () => {
  const settings = await settingsFor()
  await createMailer(settings)(letter)
  const [file = ''] = await readdir(join(settings.dataDir, 'outbox'))
  // The mask 0o77 keeps the rights of the group and of others: 0o600 gives 0, while 0o644 would
  // give 0o44.
  expect((await stat(join(settings.dataDir, 'outbox', file))).mode & 0o77).toBe(0)

  const app = outboxRoutes({ settings } as Backend)
  // The third argument takes the place of the connection, so a test can choose the address that a
  // request comes from.
  const ask = (url: string, remoteAddress: string, headers = {}) =>
    app.request(url, { headers }, { incoming: { socket: { remoteAddress } } })
  const page = await (await ask('http://localhost/outbox', '127.0.0.1')).text()
  expect(page).toContain('Your &lt;new&gt; code')
  expect(page).toContain('012345')
  expect(page).toContain('<a href="https://shop.example/join?a=1&amp;b=')
  // Each request departs from the accepted one in a single point: the remote address, a forwarding
  // header, a foreign origin, or the host name.
  const refused = await Promise.all([
    ask('http://localhost/outbox', '192.168.1.7'),
    ask('http://localhost/outbox', '127.0.0.1', { 'x-forwarded-for': '8.8.8.8' }),
    ask('http://localhost/outbox', '127.0.0.1', { origin: 'https://evil.example' }),
    ask('http://rebound.example/outbox', '127.0.0.1'),
  ])
  expect(refused.map((answer) => answer.status)).toEqual([404, 404, 404, 404])

  // A server in front passes the world's requests on from this machine, and need not say so.
  settings.publicUrl = 'https://shop.example'
  // The setting changes after the routes were made, so they have to read it with each request.
  expect((await ask('http://localhost/outbox', '127.0.0.1')).status).toBe(404)
})

test('a mail with large attachments is in the outbox whole or not at all', async () => {
  const settings = await settingsFor()
  const content = { filename: 'card.pdf', contentType: 'application/pdf', base64: 'A'.repeat(20_000_000) }
  // Not awaited yet, so that the loop below can watch the folder while 20 million characters are
  // being written.
  const sent = createMailer(settings)({ ...letter, attachments: [content] })
  const folder = join(settings.dataDir, 'outbox')
  let [file] = [] as string[]
  // The folder may not exist at first, which counts as empty. The size is taken as soon as an .eml
  // name shows up, and equals the final size just if the name appears after the whole content is
  // written.
  while (!file) [file] = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.eml'))
  const { size } = await stat(join(folder, file))
  await sent
  expect(size).toBe((await stat(join(folder, file))).size)
})

test('a configured mail server gets the same mail, and its refusal is an error unless it was of the sender', async () => {
  const received: string[] = []
  const server = createServer((socket) => {
    // Between DATA and the line with a single dot the server must stay silent. The chunk that ends
    // with the dot resets this first and so gets its "250 ok".
    let inData = false
    socket.write('220 ready\r\n')
    socket.on('data', (chunk) => {
      const text = chunk.toString()
      received.push(text)
      if (inData) inData = !text.endsWith('\r\n.\r\n')
      else if (text.startsWith('DATA')) inData = true
      if (text.startsWith('RCPT TO:<refused')) socket.write('550 no such person\r\n')
      else if (text.startsWith('MAIL FROM:<unknown')) socket.write('553 not your address\r\n')
      else if (text.startsWith('DATA')) socket.write('354 go on\r\n')
      else if (!inData) socket.write('250 ok\r\n')
    })
  })
  // Port 0 lets the system pick a free one, which is read back for SMTP_URL.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = server.address()
  const port = typeof address === 'object' && address ? address.port : 0
  const settings = await settingsFor({
    SMTP_URL: `smtp://127.0.0.1:${port}`,
    MAIL_FROM: 'hello@shop.example',
  })
  const send = createMailer(settings)
  await send(letter)
  const whole = received.join('')
  expect(whole).toContain('MAIL FROM:<hello@shop.example>')
  const [file = ''] = await readdir(join(settings.dataDir, 'outbox'))
  expect(whole).toContain(
    (await readFile(join(settings.dataDir, 'outbox', file), 'utf8')).trim().slice(0, 200),
  )
  await expect(send({ ...letter, to: 'refused@mail.example' })).rejects.toThrow()

  received.length = 0
  // The server refuses this sender with 553, so the mailer has to try again with the configured
  // address, both in the envelope and in the From header. The list was emptied before, so the
  // match can't come from the first mail.
  await send({ ...letter, fromAddress: 'unknown@studio.example' })
  expect(received.join('')).toMatch(/MAIL FROM:<hello@shop.example>.*From: .*<hello@shop.example>/s)

  // As on a full disk, its copy can't be written.
  await rm(join(settings.dataDir, 'outbox'), { recursive: true })
  // A file where the folder should be makes writing the copy fail, yet the server must still get
  // the mail.
  await writeFile(join(settings.dataDir, 'outbox'), '')
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  received.length = 0
  await send(letter)
  expect(received.join('')).toContain('012345')
  server.close()
})

test('the outbox forgets mails after a month', async () => {
  const settings = await settingsFor()
  const send = createMailer(settings)
  const now = new Date('2027-03-31T12:00:00Z')
  // Seen from 31 March these are 31 and 29 days old, one on either side of the limit.
  for (const day of ['2027-02-28', '2027-03-02'])
    await send(letter, { id: day, date: new Date(`${day}T12:00:00Z`) })
  await pruneOutbox(settings, now)
  const outboxFiles = () => readdir(join(settings.dataDir, 'outbox'))
  expect(await outboxFiles()).toEqual([expect.stringContaining('2027-03-02')])

  // A process that the daily schedule doesn't reach does so with its first mail of the day.
  await send(letter, { id: 'old', date: new Date('2020-01-01') })
  // A new mailer acts like a process just started: its first mail clears out the one from 2020.
  await createMailer(settings)(letter)
  expect(String(await outboxFiles())).not.toContain('old')
})

test('an endless line holds nobody up', () => {
  // The line offers 33,000 places to split at ": ". U+2028 ends a line for a dot in a pattern
  // without the `s` flag, so without that flag each split would be tried and fail near the end.
  // With it, the last split matches at once.
  const line = `1 × ${': \t'.repeat(33_000)}\u2028`
  expect(
    renderMail({ to: 'ada@mail.example', from: 'Kiln', subject: 'Hello', text: [`Total: 1\n${line}`] }).html,
  ).toContain('Total')
  // The same trial for templates: many closing braces and carriage returns before the one
  // placeholder.
  expect(fillTemplate(`${'}}\r'.repeat(33_000)}{{name}}`, { name: 'Ann' })).toMatch(/Ann$/)
})
