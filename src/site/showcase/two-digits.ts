/** The number shown for a list's entry: "01" for the first. */
export const twoDigits = (index: number) => String(index + 1).padStart(2, '0')
