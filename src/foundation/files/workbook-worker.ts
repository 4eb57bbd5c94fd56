/*
 * Builds a workbook off the main thread and hands its bytes back uncopied.
 */
import { buildWorkbook, type SheetContent } from './workbook'

self.addEventListener('message', ({ data }: MessageEvent<SheetContent[]>) => {
  const bytes = buildWorkbook(data)
  self.postMessage(bytes, { transfer: [bytes] })
})
