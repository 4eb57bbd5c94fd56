// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { compressImageForUpload, IMAGE_COMPRESSION_MIN_BYTES } from './image-compression.ts'

/**
 * Exactly this size is still left alone; one byte more is compressed.
 */
const LIMIT = IMAGE_COMPRESSION_MIN_BYTES

/** A worker that answers every image with this one. */
function answerWith(image: Blob | null) {
  // The spy stands in for `terminate`, so it records a worker being ended.
  const started = vi.fn()
  class FakeWorker {
    onmessage?: (event: { data: Blob | null }) => void
    terminate = started
    /**
     * Answers within the call itself, so `onmessage` has to be set before anything is posted.
     */
    postMessage() {
      this.onmessage?.({ data: image })
    }
  }
  vi.stubGlobal('Worker', FakeWorker)
  return started
}
const webp = (size: number) => new Blob([new Uint8Array(size)], { type: 'image/webp' })
/**
 * The fixed `lastModified` lets a test see that the compressed file keeps it.
 */
const file = (name: string, type: string, size: number) =>
  new File([new Uint8Array(size)], name, { type, lastModified: 7 })

test.each([
  ['small.png', 'image/png', LIMIT],
  ['moving.gif', 'image/gif', LIMIT * 2],
  ['done.webp', 'image/webp', LIMIT * 2],
])('%s goes up as it is, without a worker', async (name, type, size) => {
  const started = answerWith(webp(1))
  const chosen = file(name, type, size)
  // `toBe` asks for the very same file object, not an equal copy.
  expect(await compressImageForUpload(chosen)).toBe(chosen)
  expect(started).not.toHaveBeenCalled()
})

// Only the last extension is replaced, so "scan.v2.png" keeps its "v2", and a name without one
// gets ".webp" added. One byte less is enough for the result to be used.
test.each([
  ['IMG_1.JPG', 'image/jpeg', 'IMG_1.webp'],
  ['scan.v2.png', 'image/png', 'scan.v2.webp'],
  ['photo', 'image/jpeg', 'photo.webp'],
])('%s becomes a smaller file', async (name, type, compressed) => {
  answerWith(webp(LIMIT))
  const sent = await compressImageForUpload(file(name, type, LIMIT + 1))
  expect(sent).toMatchObject({ name: compressed, type: 'image/webp', size: LIMIT, lastModified: 7 })
})

// The first result is exactly as large as the file, which doesn't count as smaller.
test.each([
  ['no smaller', webp(LIMIT + 1)],
  ['of another type', new Blob(['x'], { type: 'image/png' })],
  ['missing', null],
])('a result that is %s is dropped', async (_, image) => {
  answerWith(image)
  const chosen = file('a.png', 'image/png', LIMIT + 1)
  expect(await compressImageForUpload(chosen)).toBe(chosen)
})
