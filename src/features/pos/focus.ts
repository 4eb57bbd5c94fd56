/** On a touch screen the focus would call up a keyboard that covers half of the till. */
export const isTouch = () => matchMedia('(pointer: coarse)').matches

export function focusOn(control: HTMLElement | null): void {
  if (!isTouch()) control?.focus()
}

/** A page may arrive after someone has opened a menu of the frame, which taking the focus would close. */
export function focusOnArrival(control: HTMLElement | null): void {
  if (!document.querySelector('[aria-haspopup][aria-expanded="true"]')) focusOn(control)
}
