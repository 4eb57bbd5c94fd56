import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/** Renders a control into a document of its own; what a test does to it runs in `act`. */
export async function render(element: ReactNode): Promise<void> {
  document.body.replaceChildren()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // A tree left mounted keeps its timers, which would fire after the DOM has been torn down.
  onTestFinished(() => act(async () => root.unmount()))
  await act(async () => root.render(element))
}

/** The element of that role whose name or text is the given one. */
export function find(role: string, name: string): HTMLElement {
  const found = [...document.querySelectorAll<HTMLElement>(`${role}, [role="${role}"]`)].find(
    (element) => (element.getAttribute('aria-label') ?? element.textContent) === name,
  )
  if (!found) throw new Error(`No ${role} "${name}" in: ${document.body.textContent}`)
  return found
}

export async function click(role: string, name: string): Promise<void> {
  await act(async () => find(role, name).click())
}

export async function press(key: string): Promise<void> {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  await act(async () => (document.activeElement ?? document.body).dispatchEvent(event))
}

/** Types into the field that has the focus, in place of what is there. */
export async function type(text: string): Promise<void> {
  const field = document.activeElement
  if (!(field instanceof HTMLInputElement)) throw new Error('No field has the focus')
  await act(async () => {
    // React listens for changes that it did not make itself: past its own setter on the element.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
}
