/** Sizes and clears a canvas for one paint in layout pixels; null while it has no width. */
export function fitCanvasToBox(canvas: HTMLCanvasElement) {
  const { clientWidth: width, clientHeight: height } = canvas
  const context = width > 0 ? canvas.getContext('2d') : null
  if (!context) return null
  const ratio = Math.min(window.devicePixelRatio || 1, 2)
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  context.scale(ratio, ratio)
  return { context, width, height }
}
