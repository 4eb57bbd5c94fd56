import { flushSync } from 'react-dom'

/** Renders a form's errors and focuses the first invalid field. */
export function showErrors(form: HTMLElement, render: () => void): void {
  flushSync(render)
  form.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
}
