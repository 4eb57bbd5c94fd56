const COUNT = 6

/** The colour of the nth series of a chart, from the theme. */
export function seriesColour(index: number): string {
  return `var(--mv-series-${(index % COUNT) + 1})`
}
