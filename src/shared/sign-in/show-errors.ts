import { flushSync } from 'react-dom'

/** Renders what is wrong with a form's fields, and leads to the first of them. */
export function showErrors(form: HTMLElement, draw: () => void): void {
  flushSync(draw)
  form.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
}
