import { fitCanvasToBox } from '../kit/fit-canvas-to-box'
import type { DemoClock } from '../kit/use-demo'

export type Surface = NonNullable<ReturnType<typeof fitCanvasToBox>>

/** Paints on every frame, or once under reduced motion. While the canvas has no width it waits for one. */
export function paintLoop(
  canvas: HTMLCanvasElement,
  clock: DemoClock,
  paint: (surface: Surface, frame: number) => void,
): void {
  let frame = 0
  const step = () => {
    const surface = fitCanvasToBox(canvas)
    if (surface) paint(surface, frame++)
    if (!surface || !clock.reduced) clock.frame(step)
  }
  step()
}
