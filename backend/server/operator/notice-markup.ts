import { escapeLines, PARAGRAPH } from '../mail/mail-template.ts'

/** Only a web address becomes a link; anything else stays as it was typed. */
const LINK = /\[([^[\]\n]+)\]\((https?:\/\/[^\s()*]+)\)/g
const BOLD = /\*\*(?!\s)(.+?)\*\*/g
const ITALIC = /\*(?!\s)([^*]+)\*/g

const inline = (text: string) =>
  escapeLines(text)
    .replace(BOLD, '<strong>$1</strong>')
    .replace(ITALIC, '<em>$1</em>')
    .replace(LINK, '<a href="$2">$1</a>')

/** A paragraph's runs of bullets and of plain lines. */
function blocks(paragraph: string): string[] {
  return paragraph.split(/((?:^- .*\n?)+)/m).flatMap((part) => {
    const text = part.trimEnd()
    if (!text) return []
    if (!text.startsWith('- ')) return `<p style="${PARAGRAPH}">${inline(text)}</p>`
    const items = text.split('\n').map((line) => `<li>${inline(line.slice(2))}</li>`)
    return `<ul style="${PARAGRAPH}">${items.join('')}</ul>`
  })
}

/** A notice's light markup as the two parts of a mail. */
export function renderNoticeBody(body: string): { text: string[]; textHtml: string } {
  const paragraphs = body
    .replaceAll('\r', '')
    .trim()
    .split(/\n\s*\n/)
  return {
    text: paragraphs.map((one) => one.replace(BOLD, '$1').replace(ITALIC, '$1').replace(LINK, '$1 ($2)')),
    textHtml: paragraphs.flatMap(blocks).join(''),
  }
}
