/** 2 GB, as much as PGlite lets PostgreSQL grow. */
const MAX_PAGES = 32_768
const IMPORT_SECTION = 2
const MEMORY_IMPORT = Buffer.from('\x03env\x06memory\x02')
const HAS_MAXIMUM = 1
const SHARED_WITH_MAXIMUM = 3

/** WebAssembly writes numbers in groups of seven bits. */
function readNumber(code: Uint8Array, at: number): [value: number, end: number] {
  const byte = code[at] ?? 0
  if (byte < 128) return [byte, at + 1]
  const [higher, end] = readNumber(code, at + 1)
  return [(byte % 128) + higher * 128, end]
}

const encodeNumber = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...encodeNumber(Math.floor(value / 128))]

/** A memory that other threads reach, too; only modules changed by `sharingMemory` take it. */
export const createSharedMemory = (initial: number) =>
  new WebAssembly.Memory({ initial, maximum: MAX_PAGES, shared: true })

/** A compiled WebAssembly module that imports shared memory in place of memory of its own thread. */
export function sharingMemory(code: Buffer): Buffer<ArrayBuffer> {
  let section = 8
  while (code[section] !== IMPORT_SECTION) {
    const [size, start] = readNumber(code, section + 1)
    section = start + size
    if (section >= code.length) throw new Error('The module imports nothing')
  }
  const [size, start] = readNumber(code, section + 1)
  const importAt = code.subarray(0, start + size).indexOf(MEMORY_IMPORT, start)
  if (importAt < 0) throw new Error('The module imports no memory')
  const limits = importAt + MEMORY_IMPORT.length
  const [initial, afterInitial] = readNumber(code, limits + 1)
  const end = code[limits] === HAS_MAXIMUM ? readNumber(code, afterInitial)[1] : afterInitial
  const sharedLimits = [SHARED_WITH_MAXIMUM, ...encodeNumber(initial), ...encodeNumber(MAX_PAGES)]
  return Buffer.concat([
    code.subarray(0, section + 1),
    Buffer.from(encodeNumber(size + sharedLimits.length - (end - limits))),
    code.subarray(start, limits),
    Buffer.from(sharedLimits),
    code.subarray(end),
  ])
}
