/*
 * Builds a workbook in a worker that lives for one call, or on the calling thread where there are
 * no workers.
 */
import type { SheetContent } from '@/foundation/files/workbook'

/** An XLSX file, written in the background: a hundred thousand rows take seconds. */
export async function writeWorkbook(sheets: SheetContent[]): Promise<ArrayBuffer> {
  if (typeof Worker === 'undefined')
    return (await import('@/foundation/files/workbook')).buildWorkbook(sheets)
  const worker = new Worker(new URL('./workbook-worker.ts', import.meta.url), { type: 'module' })
  return new Promise<ArrayBuffer>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => resolve(data)
    worker.onerror = () => reject(new Error('The workbook could not be written.'))
    // The handlers are set before this, and the worker is ended after success and failure alike.
    worker.postMessage(sheets)
  }).finally(() => worker.terminate())
}
