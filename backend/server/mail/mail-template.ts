import type { Mail } from '../backend.ts'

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

export const escaped = (text: string) =>
  text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('\n', '<br>')

export const PARAGRAPH = 'margin:0 0 16px;font-size:16px;line-height:24px;color:#0b0e14'
const SMALL = 'margin:0 0 8px;font-size:13px;line-height:20px;color:#6b7280'

/** Every mail of the backend: who writes, what it is about, one thing to do. */
export function renderMail({
  to,
  from,
  logo,
  subject,
  eyebrow,
  text,
  textHtml,
  button,
  accent,
  code,
  note,
  ...envelope
}: Letter): Mail {
  const colour = accent?.trim().match(/^#[0-9a-f]{6}$/i)?.[0] ?? '#2563eb'
  const plain = [eyebrow, ...text, code, button && `${button.label}:\n${button.url}`, note, `-- \n${from}`]
  const html = [
    logo?.match(/^https?:\/\//) &&
      `<img src="${escaped(logo)}" alt="" height="48" style="display:block;margin:0 0 12px;max-width:240px;object-fit:contain">`,
    `<p style="margin:0 0 24px;font-size:14px;font-weight:600;color:#4b5563">${escaped(from)}</p>`,
    eyebrow && `<p style="${SMALL}">${escaped(eyebrow)}</p>`,
    `<h1 style="margin:0 0 16px;font-size:20px;line-height:28px;font-weight:600;color:#0b0e14">${escaped(subject)}</h1>`,
    textHtml ?? text.map((one) => `<p style="${PARAGRAPH}">${escaped(one)}</p>`).join(''),
    code &&
      `<p style="margin:24px 0;font-family:monospace;font-size:32px;line-height:40px;font-weight:600;letter-spacing:6px;color:#0b0e14">${escaped(code)}</p>`,
    button &&
      `<p style="margin:24px 0"><a href="${escaped(button.url)}" style="display:inline-block;padding:12px 20px;border-radius:8px;background:${colour};color:#ffffff;font-size:16px;font-weight:600;text-decoration:none">${escaped(button.label)}</a></p>`,
    note && `<p style="${SMALL}">${escaped(note)}</p>`,
    button &&
      `<p style="${SMALL}">If the button does not work, open this address: <a href="${escaped(button.url)}" style="color:#4b5563;word-break:break-all">${escaped(button.url)}</a></p>`,
  ]
  return {
    ...envelope,
    to,
    fromName: from,
    subject,
    text: plain.filter(Boolean).join('\n\n'),
    html: `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escaped(subject)}</title></head><body style="margin:0;background:#fafafa"><table role="presentation" width="100%" cellpadding="0" cellspacing="0"><tr><td align="center" style="padding:32px 16px"><table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="max-width:520px;background:#ffffff;border:1px solid #e5e7eb;border-radius:8px"><tr><td style="padding:32px;text-align:left;font-family:system-ui,-apple-system,'Segoe UI',Roboto,Arial,sans-serif">${html.filter(Boolean).join('')}</td></tr></table></td></tr></table></body></html>`,
  }
}
