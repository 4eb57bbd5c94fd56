import type { DemoClock } from '../../kit/use-demo'

/** The element of the home page that is marked `data-demo="name"`. */
export const findPart = (root: Element, name: string) =>
  root.querySelector<HTMLElement>(`[data-demo="${name}"]`)

export const findCanvas = (root: Element, name: string) =>
  root.querySelector<HTMLCanvasElement>(`canvas[data-demo="${name}"]`)

export function writePart(root: Element, name: string, text: string): void {
  const part = findPart(root, name)
  if (part) part.textContent = text
}

export function element(tag: string, className: string, ...children: (Node | string)[]): HTMLElement {
  const created = Object.assign(document.createElement(tag), { className })
  created.append(...children)
  return created
}

/** Slides a row in at the top of a list that keeps its newest three. */
export function pushRow(list: Element, row: Element, clock: DemoClock): void {
  list.prepend(row)
  clock.frame(() => row.classList.add('in'))
  while (list.children.length > 3) list.lastElementChild?.remove()
}

export const grouped = (value: number) => Math.round(value).toLocaleString('en-US')

export const wholeDollars = (value: number) => `$${grouped(value)}`

/** From 0 up to, not including, `bound`. */
export const randomBelow = (bound: number) => Math.floor(Math.random() * bound)
