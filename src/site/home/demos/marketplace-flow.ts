/*
 * Paints a payment's path on a canvas: one source dot, a curve to each seller and a coloured dot
 * travelling along it. Positions derive from the canvas size and frame number alone, so nothing is
 * carried from one frame to the next.
 */
import type { DemoClock } from '../../kit/use-demo'
import { paintLoop } from '../../showcase/paint-loop'
import { findCanvas } from './demo-dom'

const SELLERS = [
  { level: 0.2, color: '#3B82F6' },
  { level: 0.5, color: '#10B981' },
  { level: 0.8, color: '#7FA7F5' },
]

/**
 * The cubic formula that the canvas uses for its own curves, for one axis at a time. The
 * travelling dot stays on the line only while both get the same control points.
 */
const bezier = (t: number, from: number, control1: number, control2: number, to: number) =>
  (1 - t) ** 3 * from + 3 * (1 - t) ** 2 * t * control1 + 3 * (1 - t) * t ** 2 * control2 + t ** 3 * to

/** One payment that splits on its way to three sellers. */
export function startMarketplaceFlow(root: Element, clock: DemoClock): void {
  const canvas = findCanvas(root, 'flow')
  if (!canvas) return
  paintLoop(canvas, clock, ({ context, width, height }, frame) => {
    const disc = (x: number, y: number, radius: number, color: string) => {
      context.fillStyle = color
      context.beginPath()
      context.arc(x, y, radius, 0, 2 * Math.PI)
      context.fill()
    }
    const middle = height / 2
    const right = width - 18
    disc(18, middle, 6, '#fff')
    Object.assign(context, { strokeStyle: 'rgba(255,255,255,.18)', lineWidth: 1.5 })
    for (const [index, { level, color }] of SELLERS.entries()) {
      const y = level * height
      context.beginPath()
      context.moveTo(18, middle)
      context.bezierCurveTo(0.45 * width, middle, 0.55 * width, y, right, y)
      context.stroke()
      disc(right, y, 5, color)
      // A trip takes 60 frames, and each seller starts a third later: at frame 30 the second
      // stands at 0.83.
      const t = (frame / 60 + 0.33 * index) % 1
      // The sine is 0 at both ends, which hides the jump back to the start.
      context.globalAlpha = Math.sin(Math.PI * t)
      disc(bezier(t, 18, 0.45 * width, 0.55 * width, right), bezier(t, middle, middle, y, y), 3.5, color)
      context.globalAlpha = 1
    }
  })
}
