/**
 * The Enter that takes a word which an input method proposes, as for Hindi or Chinese, means nothing to the field: browsers on Macs send
 * it all the same. They mark it with this code.
 */
const TAKEN_BY_INPUT_METHOD = 229

export function ignoreConfirmingEnter(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Enter' && event.keyCode === TAKEN_BY_INPUT_METHOD) event.stopImmediatePropagation()
    },
    true,
  )
}
