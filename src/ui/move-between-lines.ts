import type { KeyboardEvent } from 'react'

type TextBox = HTMLInputElement | HTMLTextAreaElement

const isTextBox = (target: unknown): target is TextBox =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && !/^(radio|checkbox)$/.test(target.type))

/** A field of one of a form's lines, such as "lines.2.quantity". */
const IN_LINE = /^(.+\.)(\d+)(\..+)$/

/** Whether there are more of the same field above or below it, or may be. */
export const isInLines = (field: HTMLInputElement) => field.closest('td') !== null || IN_LINE.test(field.name)

function fieldBeside(field: TextBox, step: number): TextBox | undefined {
  const cell = field.closest('td')
  let row = cell?.closest('tr')
  while (cell && row) {
    const next = step > 0 ? row.nextElementSibling : row.previousElementSibling
    row = next instanceof HTMLTableRowElement ? next : null
    const input = row?.cells[cell.cellIndex]?.querySelector('input, textarea')
    if (isTextBox(input) && !input.disabled) return input
  }
  const [, list, at, name] = IN_LINE.exec(field.name) ?? []
  const beside = list && field.form?.elements.namedItem(`${list}${Number(at) + step}${name}`)
  return isTextBox(beside) ? beside : undefined
}

/** Enter and the up and down arrows move to the same field of the next line, as in a spreadsheet. */
export function moveBetweenLines(event: KeyboardEvent<HTMLElement>): void {
  const step = { Enter: 1, ArrowDown: 1, ArrowUp: -1 }[event.key]
  const beside = step && isTextBox(event.target) && fieldBeside(event.target, step)
  if (!beside) return
  event.preventDefault()
  beside.focus()
  beside.select()
}
