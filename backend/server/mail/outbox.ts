/*
 * Serves a page at /outbox that shows the newest mails from the folder that the mailer writes to.
 * A request must first pass the checks on its origin and on the server's settings. Then the files
 * are read and parsed anew, and rendered through Hono's `html` helper, which escapes the values
 * put into it.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Hono } from 'hono'
import { html } from 'hono/html'
import PostalMime from 'postal-mime'
import type { Backend } from '../backend.ts'
import { isLocal } from '../sender.ts'
import { isLoopback, isPublished } from '../settings.ts'
import { outboxFolder } from './mail.ts'

const SHOWN = 50

/**
 * File names begin with their date, so sorting them in reverse puts the newest first. Files still
 * being written end in ".part" and are filtered out, and a folder that can't be read counts as
 * empty. `Promise.all` keeps the order although the files are read at once.
 */
async function latestMails(folder: string) {
  const files = await readdir(folder).catch(() => [])
  const latestFiles = files
    .filter((file) => file.endsWith('.eml'))
    .sort()
    .reverse()
    .slice(0, SHOWN)
  return Promise.all(latestFiles.map(async (file) => PostalMime.parse(await readFile(join(folder, file)))))
}

/** The mails written so far, for local requests only: they hold codes and links that sign people in. */
export function outboxRoutes(backend: Backend): Hono {
  const app = new Hono()
  app.get('/outbox', async (context) => {
    const host = new URL(context.req.url).hostname
    // All three must hold: a local connection alone doesn't do when the address names another host
    // or the server is published.
    const fromHere = isLocal(context) && isLoopback(host) && !isPublished(backend.settings)
    // Another site's script names its origin, and must not read this page through the visitor's browser.
    if (!fromHere || context.req.header('origin')) return context.notFound()
    const mails = await latestMails(outboxFolder(backend.settings))
    // Keeps the codes in these mails out of the browser's cache; the next header keeps the page
    // out of other pages' frames.
    context.header('cache-control', 'no-store')
    context.header('x-frame-options', 'DENY')
    // Each HTML mail is shown in a sandboxed frame without `allow-scripts`, so its scripts don't
    // run. The base element and the two popup permissions let its links open in a tab of their
    // own.
    return context.html(html`<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Outbox</title>
<style>
body { margin: 0 auto; max-width: 720px; padding: 24px 16px; background: #fafafa; color: #0b0e14; font: 15px/1.5 system-ui, sans-serif }
h1 { font-size: 20px } h2 { margin: 0; font-size: 16px }
article { margin: 16px 0; padding: 16px; border: 1px solid #e5e7eb; border-radius: 8px; background: #fff }
p { margin: 4px 0; color: #4b5563 } a { color: #2563eb; overflow-wrap: anywhere }
iframe { width: 100%; height: 480px; border: 1px solid #eceef1; border-radius: 8px } pre { white-space: pre-wrap; font: inherit }
</style>
</head>
<body>
<h1>Outbox</h1>
${mails.length ? '' : html`<p>No mail has been written yet.</p>`}
${mails.map(
  (mail) => html`<article>
<h2>${mail.subject}</h2>
<p>To ${mail.to?.map((one) => one.address).join(', ')}, <time datetime="${mail.date}">${mail.date && new Date(mail.date).toLocaleString('en')}</time></p>
${mail.attachments.map((file) => html`<p>Attached: ${file.filename}</p>`)}
<details><summary>Text</summary><pre>${withLinks(mail.text ?? '')}</pre></details>
${mail.html ? html`<iframe title="${mail.subject}" sandbox="allow-popups allow-popups-to-escape-sandbox" srcdoc="${`<base target="_blank">${mail.html}`}"></iframe>` : ''}
</article>`,
)}
</body>
</html>`)
  })
  return app
}

/**
 * The capturing group makes `split` keep the links, which land at odd indexes: "Open LINK now"
 * gives "Open ", LINK and " now". A text that starts with a link gives an empty first part, so the
 * count still holds.
 */
const withLinks = (text: string) =>
  text
    .split(/(https?:\/\/\S+)/)
    .map((part, n) => (n % 2 ? html`<a href="${part}" target="_blank" rel="noreferrer">${part}</a>` : part))
