declare global {
  /** What was pressed before this script came: the server has the till's page keep it. */
  var merovantEarlyKeys: KeyboardEvent[] | undefined
}

/** Nobody waits longer for a page and still expects it to know what was scanned before. */
const KEPT_MS = 60_000

/** Nobody types into a box that was ticked, though it keeps the focus. */
export const TICK_BOX = '[type=checkbox], [type=radio]'

/** Where people type themselves; fields that may get a scan are marked. */
export const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || ['INPUT', 'TEXTAREA', 'SELECT'].includes(target.tagName)) &&
  target.dataset.scannerInput !== 'true' &&
  !target.matches(TICK_BOX)

let listeners = 0
let keys: KeyboardEvent[] = []

function keep(event: KeyboardEvent): void {
  if (listeners > 0 || isTextField(event.target)) return
  keys = [...keys.filter(({ timeStamp }) => event.timeStamp - timeStamp < KEPT_MS), event]
}

/** Remembers what is scanned while no page listens yet: cashiers go on scanning while the till loads. */
export function keepUnheardKeys(): void {
  window.addEventListener('keydown', keep, true)
  window.onkeydown = null
  for (const event of globalThis.merovantEarlyKeys?.splice(0) ?? []) keep(event)
}

/** Counts a listener, and hands it what nobody has heard. */
export function beginListening(): KeyboardEvent[] {
  listeners += 1
  const unheard = keys.filter(({ timeStamp }) => performance.now() - timeStamp < KEPT_MS)
  keys = []
  return unheard
}

export function endListening(): void {
  listeners -= 1
}
