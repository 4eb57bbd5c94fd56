/** On a touch screen the focus would call up a keyboard that covers half of the till. */
export const isTouch = () => matchMedia('(pointer: coarse)').matches

export function focusOn(control: HTMLElement | null): void {
  if (!isTouch()) control?.focus()
}
