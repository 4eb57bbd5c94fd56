import type { Surface } from './paint-loop'

export interface BarChart {
  /** In percent of the height below the headroom. */
  values: number[]
  gap: number
  headroom: number
  radius: number
  /** How far a bar swings, as a share of its value. */
  swing: number
  /** Of every bar but the last, which is green. */
  color: string
}

/** Paints one frame of breathing bars, and returns the middle of each one's top edge. */
export function paintBars({ context, width, height }: Surface, chart: BarChart, frame: number) {
  const { values, gap, headroom, radius, swing, color } = chart
  const barWidth = (width - gap * (values.length - 1)) / values.length
  return values.map((value, index) => {
    const breath = 1 - swing + swing * Math.sin(frame * 0.03 + 0.6 * index)
    const barHeight = ((value * breath) / 100) * (height - headroom)
    const left = index * (barWidth + gap)
    context.fillStyle = index === values.length - 1 ? '#10B981' : color
    context.beginPath()
    context.roundRect(left, height - barHeight, barWidth, barHeight, [radius, radius, 0, 0])
    context.fill()
    return { x: left + barWidth / 2, y: height - barHeight }
  })
}
