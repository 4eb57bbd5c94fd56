/*
 * Counts up three weekly figures once while a bar chart is painted in a loop beside them. The
 * tween and the paint loop share the clock but no other state.
 */
import { easeOut, tween } from '../../kit/tween'
import type { DemoClock } from '../../kit/use-demo'
import { type BarChart, paintBars } from '../../showcase/paint-bars'
import { paintLoop } from '../../showcase/paint-loop'
import { findCanvas, grouped, wholeDollars, writePart } from './demo-dom'

const WEEK: BarChart = {
  values: [42, 58, 49, 71, 63, 82, 90],
  gap: 10,
  headroom: 10,
  radius: 4,
  swing: 0.15,
  color: 'rgba(59,130,246,.55)',
}

export function startTrafficChart(root: Element, clock: DemoClock): void {
  const canvas = findCanvas(root, 'traffic')
  // Without the canvas the figures aren't counted up either, since this returns before the tween.
  if (!canvas) return
  tween(clock, 1200, (progress) => {
    // One eased share drives all three figures, so they move in step: at 0.5 they stand at 12,410
    // visitors, 1.7% and 9,320 dollars.
    const share = easeOut(progress)
    writePart(root, 'visitors', grouped(24_820 * share))
    writePart(root, 'conversion', `${(3.4 * share).toFixed(1)}%`)
    writePart(root, 'week-revenue', wholeDollars(18_640 * share))
  })
  paintLoop(canvas, clock, (surface, frame) => {
    // The points returned for the bars carry the line, which runs 4 units above each of them.
    const tops = paintBars(surface, WEEK, frame)
    const { context } = surface
    context.beginPath()
    for (const { x, y } of tops) context.lineTo(x, y - 4)
    Object.assign(context, { strokeStyle: 'rgba(255,255,255,.5)', lineWidth: 1.5 })
    context.stroke()
  })
}
