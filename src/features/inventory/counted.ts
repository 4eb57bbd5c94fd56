/** A number with what it counts: "1 row", "3 rows". */
export const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`
