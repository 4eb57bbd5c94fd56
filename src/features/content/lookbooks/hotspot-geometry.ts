export interface Point {
  x: number
  y: number
}

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

const percent = (offset: number, length: number) => Math.min(Math.max((offset / length) * 100, 0), 100)

/** A pointer's position in per cent of the picture, held within it. */
export const pointOn = (box: Box, pointer: { clientX: number; clientY: number }): Point => ({
  x: percent(pointer.clientX - box.left, box.width),
  y: percent(pointer.clientY - box.top, box.height),
})

export const positionAt = ({ x, y }: Point) => ({ left: `${x}%`, top: `${y}%` })

/** Where a hotspot's card opens: towards the middle of the picture. */
export function cardPlacement({ x, y }: Point) {
  const align = x < 30 ? 'start' : x > 70 ? 'end' : 'center'
  if (y > 60) return { side: 'top', align } as const
  if (y < 40 || align === 'center') return { side: 'bottom', align } as const
  return { side: align === 'start' ? 'right' : 'left', align: 'center' } as const
}
