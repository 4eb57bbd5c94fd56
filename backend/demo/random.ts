/** Chance that turns out the same at every seeding; each area has its own, so that a change in one leaves the others. */
export class Random {
  private state = 2166136261

  constructor(area: string) {
    for (const letter of area) this.state = Math.imul(this.state ^ letter.charCodeAt(0), 16777619)
  }

  /** From 0 up to 1. */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }

  chance(share: number): boolean {
    return this.next() < share
  }

  /** A whole number with both ends possible. */
  between(low: number, high: number): number {
    return low + Math.floor(this.next() * (high - low + 1))
  }

  pick<T>(list: readonly T[]): T {
    const item = list[Math.floor(this.next() * list.length)]
    if (item === undefined) throw new Error('there is nothing to pick from')
    return item
  }

  /** Picks by weights that were added up along the list. */
  pickBySum<T>(list: readonly T[], sums: readonly number[]): T {
    const target = this.next() * (sums.at(-1) ?? 0)
    let low = 0
    let high = sums.length - 1
    while (low < high) {
      const middle = (low + high) >> 1
      if ((sums[middle] ?? 0) > target) high = middle
      else low = middle + 1
    }
    const item = list[low]
    if (item === undefined) throw new Error('there is nothing to pick from')
    return item
  }

  text(letters: string, length: number): string {
    return Array.from({ length }, () => letters[Math.floor(this.next() * letters.length)]).join('')
  }

  uuid(): string {
    const hex = this.text('0123456789abcdef', 30)
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(12, 15)}-a${hex.slice(15, 18)}-${hex.slice(18)}`
  }
}

export function addUp(weights: readonly number[]): number[] {
  let sum = 0
  return weights.map((weight) => {
    sum += weight
    return sum
  })
}
