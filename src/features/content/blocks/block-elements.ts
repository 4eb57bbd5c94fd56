/*
 * Builds the DOM pieces that the content editor's custom blocks are made of, without React.
 * `element` creates each node, and the buttons, placeholders, overlays and fields are layered on
 * top of it. Clickable pieces go through `control`, which keeps their events from the editor, and
 * the text fields do the same for keys. File pickers and drop targets both hand over a plain array
 * of files, so one handler can serve both.
 */
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { inputStyles } from '@/ui/input'

/**
 * The shapes are drawn on a 24 × 24 grid and take the text colour of whatever surrounds them.
 */
const svg = (shapes: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="18" height="18" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shapes}</svg>`

/** As markup, because the editor's add menu takes no elements. */
export const ICONS = {
  bag: svg('<path d="M5 8h14l1 12H4zM9 11V7a3 3 0 0 1 6 0v4"/>'),
  box: svg('<path d="m12 3 8 4v10l-8 4-8-4V7zM4 7l8 4 8-4M12 11v10"/>'),
  picture: svg('<path d="M4 4h16v16H4zM4 17l6-6 10 8"/><circle cx="15.5" cy="8.5" r="1.5"/>'),
  squares: svg('<path d="M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h6v6h-6z"/>'),
  video: svg('<path d="M3 6h12v12H3zM15 10l6-3v10l-6-3"/>'),
  upload: svg('<path d="M12 15V4M7 9l5-5 5 5M4 16v4h16v-4"/>'),
  plus: svg('<path d="M12 5v14M5 12h14"/>'),
  bin: svg('<path d="M4 7h16M9 7V4h6v3M6 7l1 13h10l1-13"/>'),
}

/**
 * `false` is allowed so that callers can write `condition && node` among the children.
 */
type Child = Node | string | false

export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  // These are DOM properties, not attributes: `className` rather than `class`, and handlers as
  // functions.
  const node = Object.assign(document.createElement(tag), properties)
  // `append` turns strings into text nodes, so markup in a caption shows as text and isn't parsed.
  node.append(...children.filter((child) => child !== false))
  return node
}

export const box = (className: string, ...children: Child[]) => element('div', { className }, ...children)

/**
 * Uses `innerHTML`, which is why it takes the name of an icon and not free markup.
 */
export const icon = (name: keyof typeof ICONS) => element('span', { innerHTML: ICONS[name] })

/** Keys and clicks stop here: the editor would take them as meant for the block. */
function control(className: string, action: () => void, ...children: Child[]) {
  const onclick = (event: Event) => {
    event.stopPropagation()
    action()
  }
  // The explicit type keeps a click from submitting a surrounding form. Keys are only stopped from
  // bubbling, not cancelled, so Enter and Space still press the button.
  return element(
    'button',
    { type: 'button', className, onclick, onkeydown: (event) => event.stopPropagation() },
    ...children,
  )
}

/**
 * `title` is also the accessible name, which a button showing just an icon needs. `chosen` is for
 * toggles: left undefined, the button gets no pressed state, while `false` marks it as not
 * pressed.
 */
interface ButtonLook {
  title?: string
  chosen?: boolean
  danger?: boolean
}

export function button(content: Child[], action: () => void, { title, chosen, danger }: ButtonLook = {}) {
  // Danger wins when a button is both dangerous and chosen.
  const variant = danger ? 'danger' : chosen ? 'primary' : 'secondary'
  const node = control(buttonStyles({ size: 'sm', variant }), action, ...content)
  if (title) Object.assign(node, { title, ariaLabel: title })
  if (chosen !== undefined) node.ariaPressed = String(chosen)
  return node
}

/**
 * Shared by the placeholder and the upload notice, so that one can replace the other without a
 * jump in layout.
 */
const DASHED =
  'flex min-h-[120px] w-full flex-col items-center justify-center gap-1 rounded-lg border border-line-strong border-dashed p-3 text-center text-ink-soft'

export const placeholder = (action: () => void, ...children: Child[]) =>
  control(
    cn(
      DASHED,
      'focus-ring hover:border-brand-600 hover:bg-canvas data-over:border-brand-600 data-over:bg-brand-50',
    ),
    action,
    ...children,
  )

export const hint = (text: string) => element('span', { className: 'text-ink-faint text-xs' }, text)

export const uploading = (text: string) =>
  element(
    'div',
    { className: DASHED, role: 'status' },
    box('size-5 animate-spin rounded-full border-2 border-line-strong border-t-brand-600'),
    text,
  )

/** Controls over a picture: shown under the pointer, on focus, and always on touch screens. */
export const overlay = (className: string, ...children: Child[]) =>
  box(
    cn(
      'absolute flex flex-wrap items-center justify-center gap-1 opacity-0 transition-opacity focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100',
      className,
    ),
    ...children,
  )

export function chooseFiles(accept: string, multiple: boolean, onFiles: (files: File[]) => void): void {
  // The input is never added to the page; the handler is set before the click opens the file
  // dialog.
  const input = element('input', { type: 'file', accept, multiple })
  input.onchange = () => onFiles([...(input.files ?? [])])
  input.click()
}

/**
 * Marks the target with `data-over` while files hover over it, which the placeholder's classes
 * pick up. Handlers are set as properties, so a second call on the same element replaces the
 * first. The files arrive unfiltered, since a picker's `accept` doesn't apply to drops; the caller
 * has to check their type.
 */
export function takeDrops(target: HTMLElement, onFiles: (files: File[]) => void): HTMLElement {
  const mark = (event: DragEvent, isOver: boolean) => {
    // Without this on dragover the browser refuses the drop, and on drop it may open the file
    // itself.
    event.preventDefault()
    event.stopPropagation()
    target.toggleAttribute('data-over', isOver)
  }
  target.ondragover = (event) => mark(event, true)
  target.ondragleave = (event) => mark(event, false)
  target.ondrop = (event) => {
    mark(event, false)
    onFiles([...(event.dataTransfer?.files ?? [])])
  }
  return target
}

export function textField(placeholder: string, onEnter?: () => void): HTMLInputElement {
  const input = element('input', {
    type: 'text',
    placeholder,
    ariaLabel: placeholder,
    className: inputStyles(),
  })
  input.onkeydown = (event) => {
    // Stops every key, so that typing, Backspace or Enter in the field isn't handled by the editor
    // as well.
    event.stopPropagation()
    if (event.key !== 'Enter') return
    event.preventDefault()
    onEnter?.()
  }
  return input
}

const ENTITIES: Record<string, string> = {
  '&amp;': '&',
  '&quot;': '"',
  '&lt;': '<',
  '&gt;': '>',
  '&nbsp;': ' ',
}

/** Captions are stored as HTML; the field shows what was typed. */
export function captionField(data: { caption: string }): HTMLInputElement {
  const input = textField('Add a caption...')
  input.classList.add('mt-2', 'text-center')
  // A single pass, so `&amp;lt;` becomes `&lt;` and no further. Entities not in the table stay as
  // they are.
  input.value = data.caption.replace(/&\w+;/g, (entity) => ENTITIES[entity] ?? entity)
  // Writes into the object it was given, so the block must keep using that same object.
  input.oninput = () => {
    data.caption = input.value
  }
  return input
}
