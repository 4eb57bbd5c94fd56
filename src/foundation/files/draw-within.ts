/** A picture on a canvas whose longer side has at most this many pixels. */
export async function drawWithin(picture: Blob, longestSide: number): Promise<OffscreenCanvas> {
  // Drawn upright, since the EXIF orientation is stripped with the other metadata.
  const image = await createImageBitmap(picture, { imageOrientation: 'from-image' })
  const scale = Math.min(1, longestSide / Math.max(image.width, image.height))
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  const canvas = new OffscreenCanvas(scaled(image.width), scaled(image.height))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser has no canvas')
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  image.close()
  return canvas
}
