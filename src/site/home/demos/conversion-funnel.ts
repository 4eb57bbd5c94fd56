/*
 * Animates the funnel demo: a canvas of stage bars, a running recovered total and a list of levers
 * that highlight a stage. The levers and the canvas share one variable, the active stage, which
 * the rotation writes and the paint loop reads on its next frame. Timers and frames go through the
 * demo's clock, and the lever listeners are removed when it stops. With reduced motion the bars
 * start at full length and neither the rotation nor the growing total runs.
 */
import { easeOut, tween } from '../../kit/tween'
import type { DemoClock } from '../../kit/use-demo'
import { paintLoop, type Surface } from '../../showcase/paint-loop'
import { findCanvas, findPart, randomBelow, wholeDollars, writePart } from './demo-dom'

const STAGES = [
  { label: 'Viewed', percent: 100 },
  { label: 'Added to cart', percent: 46 },
  { label: 'Reached checkout', percent: 28 },
  { label: 'Purchased', percent: 19 },
]

/**
 * Growth runs from 0 to 1 and scales the bars and the printed percentages alike, so the number
 * always fits the bar. Pulse is an angle in radians that only affects the active bar's glow.
 */
function paintFunnel(
  { context, width, height }: Surface,
  activeStage: number,
  growth: number,
  pulse: number,
): void {
  const rowHeight = height / STAGES.length
  const track = width - 56
  for (const [index, { label, percent }] of STAGES.entries()) {
    const top = index * rowHeight
    const active = index === activeStage
    const fillBar = (length: number, color: string) => {
      context.fillStyle = color
      context.beginPath()
      context.roundRect(0, top + 20, length, rowHeight - 28, 7)
      context.fill()
    }
    Object.assign(context, {
      textAlign: 'left',
      font: '500 12px "Geist Variable", sans-serif',
      fillStyle: active ? '#0B0E14' : '#6B7280',
    })
    context.fillText(label, 0, top + 13)
    fillBar(track, '#EAEFF7')
    // Saving and restoring confines the glow to this one bar; otherwise the shadow would carry
    // over to the percentage text and the rows after it.
    context.save()
    if (active)
      Object.assign(context, { shadowColor: 'rgba(37,99,235,.55)', shadowBlur: 14 + 6 * Math.sin(pulse) })
    // With a width of 456 the track is 400, so 46 percent gives 184 at full growth and 92 at half.
    // The minimum of 3 keeps a sliver visible on the first frames.
    fillBar(Math.max(((track * percent) / 100) * growth, 3), active ? '#2563EB' : 'rgba(37,99,235,.32)')
    context.restore()
    Object.assign(context, {
      textAlign: 'right',
      font: '600 12px "Geist Mono Variable", monospace',
      fillStyle: active ? '#2563EB' : '#9AA1AD',
    })
    context.fillText(`${Math.round(percent * growth)}%`, width, top + 13)
  }
}

function startWinBack(root: Element, clock: DemoClock): void {
  let recovered = 8420
  tween(clock, 1400, (progress) => {
    writePart(root, 'win-back', wholeDollars(recovered * easeOut(progress)))
    // The repeating step starts only once the count-up has reached its end, so the two never write
    // the same element in turns. Each step adds 30 to 149 dollars.
    if (progress < 1 || clock.reduced) return
    clock.every(2400, () => {
      recovered += 30 + randomBelow(120)
      writePart(root, 'win-back', wholeDollars(recovered))
    })
  })
}

/** Selects one lever after the other; the pointer holds the rotation on the lever under it. */
function startLeverRotation(list: HTMLElement, clock: DemoClock, onStage: (stage: number) => void): void {
  const levers = [...list.querySelectorAll<HTMLElement>('.lp-lever')]
  const listeners = new AbortController()
  const { signal } = listeners
  let current = 0
  // Numbers the rotations. A pending timer can't be cancelled here, so it compares its own number
  // with this one and gives up when a hold or a newer rotation has raised it.
  let turn = 0

  const select = (index: number) => {
    current = index
    for (const lever of levers) lever.classList.toggle('on', lever === levers[index])
    // The stage comes from the lever's data attribute, not its position, so levers may skip stages
    // or stand in another order.
    onStage(Number(levers[index]?.dataset.stage ?? 0))
  }
  // Waits first and then advances, so after the pointer leaves, the held lever stays selected for
  // another 2.8 seconds before the next one takes over.
  const rotate = () => {
    turn += 1
    const own = turn
    if (clock.reduced) return
    clock.after(2800, () => {
      if (own !== turn) return
      select((current + 1) % levers.length)
      rotate()
    })
  }
  for (const [index, lever] of levers.entries()) {
    const hold = () => {
      turn += 1
      select(index)
    }
    lever.addEventListener('mouseenter', hold, { signal })
    lever.addEventListener('click', hold, { signal })
  }
  list.addEventListener('mouseleave', rotate, { signal })
  clock.onStop(() => listeners.abort())
  select(0)
  rotate()
}

export function startConversionFunnel(root: Element, clock: DemoClock): void {
  const canvas = findCanvas(root, 'funnel')
  const levers = findPart(root, 'levers')
  if (!canvas) return
  let activeStage = 0
  startWinBack(root, clock)
  paintLoop(canvas, clock, (surface, frame) => {
    // Full length is reached on the 25th frame, as 25 times 0.04 is 1.
    const growth = clock.reduced ? 1 : Math.min((frame + 1) * 0.04, 1)
    paintFunnel(surface, activeStage, growth, (frame + 1) * 0.06)
  })
  // The levers are optional: without them the funnel and the total still run, with the first stage
  // active.
  if (!levers) return
  startLeverRotation(levers, clock, (stage) => {
    activeStage = stage
  })
}
