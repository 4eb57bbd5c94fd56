import { escapeHtml } from '../../../src/foundation/text/html.ts'
import type { Mail } from '../backend.ts'
import { contrastWithWhite } from './contrast-with-white.ts'

export interface Letter extends Pick<Mail, 'fromAddress' | 'replyTo' | 'attachments'> {
  to: string
  /** The platform, store or agency that writes. */
  from: string
  /** The address of the writer's logo, shown above the name if it is http(s). */
  logo?: string
  subject: string
  /** What kind of mail it is, above the subject. */
  eyebrow?: string
  /** Paragraphs before the button or code. */
  text: string[]
  /** Takes the paragraphs' place in the HTML part. The caller has escaped it. */
  textHtml?: string
  button?: { label: string; url: string }
  /** The button's colour as "#rrggbb", where it isn't the product's. */
  accent?: string | null
  code?: string
  /** Small print, such as how long a link lasts. */
  note?: string
}

/** With its line breaks. */
export const escapeLines = (text: string) => escapeHtml(text).replaceAll('\n', '<br>')

export const PARAGRAPH = 'margin:0 0 16px;font-size:16px;line-height:24px;color:#0b0e14'
const FACT =
  'padding:6px 0;border-top:1px solid #eceef1;font-size:15px;line-height:22px;vertical-align:top;word-break:normal;overflow-wrap:normal'
const BREAKS_WORDS = 'word-break:break-word;overflow-wrap:anywhere'
const SMALL = 'margin:0 0 8px;font-size:13px;line-height:20px;color:#6b7280'

const colourOf = (accent: Letter['accent']) => accent?.trim().match(/^#[0-9a-f]{6}$/i)?.[0] ?? '#2563eb'

export function buttonHtml({ label, url }: NonNullable<Letter['button']>, accent: Letter['accent']): string {
  const colour = colourOf(accent)
  // Nobody could read white on yellow.
  const ink = contrastWithWhite(colour) < 3 ? '#0b0e14' : '#ffffff'
  return `<a href="${escapeLines(url)}" style="display:inline-block;padding:12px 20px;border-radius:8px;background:${colour};color:${ink};font-size:16px;font-weight:600;text-decoration:none">${escapeLines(label)}</a>`
}

/** A name such as "Kiln Works Ltd." ends a sentence with its own full stop. */
export const withoutDoubleStops = (text: string) => text.replace(/(?<!\.)\.\.(?=\s|$)/g, '.')

/** The name of goods may be long and have colons of its own; their amount follows the last one. */
const FACT_LINE = /^(\S+ × .+|[^:]{1,120}): (.+)$/s

/** Lines such as "Total: KSh 1,600.00" become a table with the values on the right. */
function paragraph(text: string): string {
  const lines = text.split('\n').map((line) => FACT_LINE.exec(line))
  if (lines.length < 2 || !lines.every((line) => line !== null))
    return `<p dir="auto" style="${PARAGRAPH}">${escapeLines(text)}</p>`
  const isShort = (value = '') => value.length < 23
  // Amounts leave the rest of the width to the names of the goods.
  const width = lines.every((line) => isShort(line[2])) ? 'width="1%" ' : ''
  const rows = lines.map(([, label = '', value = '']) => {
    const weight = label === 'Total' ? ';font-weight:600' : ''
    const wrapping = isShort(value) ? 'white-space:nowrap' : BREAKS_WORDS
    // Such a word would push the amounts off a phone's screen.
    const labelWrapping = /\S{16}/.test(label) ? `;${BREAKS_WORDS}` : ''
    return `<tr><td dir="auto" style="${FACT}${weight};color:#4b5563${labelWrapping}">${escapeLines(label)}</td><td ${width}align="right" style="${FACT}${weight};padding-left:16px;color:#0b0e14;${wrapping}">${escapeLines(value)}</td></tr>`
  })
  return `<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="margin:0 0 16px">${rows.join('')}</table>`
}

/** Every mail of the backend: who writes, what it is about, one thing to do. */
export function renderMail({
  to,
  from,
  logo,
  subject,
  eyebrow,
  text: paragraphs,
  textHtml,
  button,
  accent,
  code,
  note,
  ...envelope
}: Letter): Mail {
  const text = paragraphs.map(withoutDoubleStops)
  const plain = [eyebrow, ...text, code, button && `${button.label}:\n${button.url}`, note, `-- \n${from}`]
  const html = [
    logo?.match(/^https?:\/\//) &&
      `<img src="${escapeLines(logo)}" alt="" height="48" style="display:block;margin:0 0 12px;max-width:240px;object-fit:contain">`,
    `<p style="margin:0 0 24px;font-size:14px;font-weight:600;color:#4b5563">${escapeLines(from)}</p>`,
    eyebrow && `<p style="${SMALL}">${escapeLines(eyebrow)}</p>`,
    `<h1 style="margin:0 0 16px;font-size:20px;line-height:28px;font-weight:600;color:#0b0e14">${escapeLines(subject)}</h1>`,
    textHtml ?? text.map(paragraph).join(''),
    code &&
      `<p style="margin:24px 0;font-family:monospace;font-size:32px;line-height:40px;font-weight:600;letter-spacing:6px;color:#0b0e14">${escapeLines(code)}</p>`,
    button && `<p style="margin:24px 0">${buttonHtml(button, accent)}</p>`,
    note && `<p style="${SMALL}">${escapeLines(note)}</p>`,
    button &&
      `<p style="${SMALL}">If the button does not work, open this address: <a href="${escapeLines(button.url)}" style="color:#4b5563;word-break:break-all">${escapeLines(button.url)}</a></p>`,
  ]
  return {
    ...envelope,
    to,
    fromName: from,
    subject,
    text: plain.filter(Boolean).join('\n\n'),
    html: `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeLines(subject)}</title></head><body style="margin:0;background:#fafafa"><table role="presentation" width="100%" cellpadding="0" cellspacing="0"><tr><td align="center" style="padding:24px 12px"><table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="max-width:520px;table-layout:fixed;background:#ffffff;border:1px solid #e5e7eb;border-radius:8px"><tr><td style="padding:28px 24px;text-align:left;overflow-wrap:anywhere;word-break:break-word;font-family:system-ui,-apple-system,'Segoe UI',Roboto,Arial,sans-serif">${html.filter(Boolean).join('')}</td></tr></table></td></tr></table></body></html>`,
  }
}
