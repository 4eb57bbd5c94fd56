/** The page numbers to offer; a text stands for a gap. */
export function pageButtons(current: number, last: number): (number | 'before' | 'after')[] {
  if (last <= 5) return Array.from({ length: last }, (_, n) => n + 1)
  if (current <= 3) return [1, 2, 3, 4, 'after', last]
  if (current >= last - 2) return [1, 'before', last - 3, last - 2, last - 1, last]
  return [1, 'before', current - 1, current, current + 1, 'after', last]
}
