const STEPS = [0.1, 0.2, 0.5, 1, 2, 5, 10]
const MOST = 4

/** Quick cash suggestions: the round amounts above the total. */
export function likelyCash(total: number): number[] {
  if (!(total > 0)) return []
  const size = 10 ** Math.floor(Math.log10(total))
  const sums = STEPS.map((step) => {
    const note = step * size
    // A note is whole, however small the amount: half a shilling is no note.
    return Math.ceil(total / Math.max(note, 1)) * Math.max(note, 1)
  })
  return [...new Set(sums.map((sum) => Math.round(sum)))].filter((sum) => sum > total).slice(0, MOST)
}
