/**
 * Small helpers for pricing texts: cut long ones, turn names into options and word toasts. The
 * mark comes on top of `length`, so "Kettle" cut to 3 is "Ket...".
 */
export const shorten = (text: string, length: number, mark = '...') =>
  text.length > length ? text.slice(0, length) + mark : text

/**
 * Repeated names give one option, at the place of the first.
 */
export const namedOptions = (names: readonly string[]) =>
  [...new Set(names)].map((name) => ({ value: name, label: name }))

export const successToast = (description: string) => ({ title: 'Success', description })
export const errorToast = (description: string) => ({ title: 'Error', description })
