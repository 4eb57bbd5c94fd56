type Bytes = Uint8Array<ArrayBuffer>
type Range = [from: number, to: number]

const MAX_EXIF_BYTES = 0xffff
const GPS_DIRECTORY = 0x8825
const LAST_GPS_TAG = 0x1f
/** How many bytes a value takes, by its EXIF type. */
const VALUE_SIZES = [1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]
/** The text chunks of a PNG that hold or repeat EXIF and XMP data. */
const PNG_METADATA = /^[itz][ET]Xt(XML:com\.adobe\.xmp|Raw profile type (exif|APP1|xmp)|exif:)/

const textAt = (bytes: Bytes, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length))
const viewOf = (bytes: Bytes) => new DataView(bytes.buffer, bytes.byteOffset, bytes.length)

function blankGps(exif: Bytes): void {
  const data = textAt(exif, 0, 4) === 'Exif' ? exif.subarray(6) : exif
  const view = viewOf(data)
  const isLittleEndian = textAt(data, 0, 2) === 'II'
  const short = (at: number) => view.getUint16(at, isLittleEndian)
  const long = (at: number) => view.getUint32(at, isLittleEndian)
  const entriesOf = (directory: number) =>
    Array.from({ length: short(directory) }, (_, index) => directory + 2 + index * 12)
  try {
    for (const pointer of entriesOf(long(4))) {
      if (short(pointer) !== GPS_DIRECTORY) continue
      for (const entry of entriesOf(long(pointer + 8))) {
        // A wrong pointer leads to data of another kind.
        if (short(entry) > LAST_GPS_TAG) break
        const size = (VALUE_SIZES[short(entry + 2)] ?? 1) * long(entry + 4)
        // Longer values are stored outside the entry.
        if (size > 4) data.fill(0, long(entry + 8), long(entry + 8) + size)
        data.fill(0, entry, entry + 12)
      }
    }
  } catch {
    // The data breaks off here, and what came before is blank.
  }
}

/** Where the next marker is: 0xFF also begins an escaped byte (00) and a restart (D0 to D7). */
function endOfScan(bytes: Bytes, start: number): number {
  let at = bytes.indexOf(0xff, start)
  while (at >= 0 && (bytes[at + 1] === 0 || ((bytes[at + 1] ?? 0) & 0xf8) === 0xd0))
    at = bytes.indexOf(0xff, at + 2)
  return at < 0 ? bytes.length : at
}

function* cutsInJpeg(bytes: Bytes): Generator<Range> {
  const view = viewOf(bytes)
  let at = 2
  while (at + 2 <= bytes.length && bytes[at] === 0xff) {
    const marker = bytes[at + 1]
    // What follows the picture, such as the short film of a motion photo, has metadata of its own.
    if (marker === 0xd9) return yield [at + 2, bytes.length]
    if (marker === 0xff) {
      at++
      continue
    }
    if (at + 4 > bytes.length) return
    const end = at + 2 + view.getUint16(at + 2)
    const content = bytes.subarray(at + 4, end)
    if (marker === 0xe1 && textAt(content, 0, 4) === 'Exif') blankGps(content)
    if (marker === 0xe1 && textAt(content, 0, 20) === 'http://ns.adobe.com/') yield [at, end]
    at = marker === 0xda ? endOfScan(bytes, end) : end
  }
}

function checksumOf(bytes: Bytes): number {
  let sum = -1
  for (const byte of bytes) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 && 0xedb88320)
  }
  return ~sum
}

function* cutsInPng(bytes: Bytes): Generator<Range> {
  const view = viewOf(bytes)
  for (let at = 8, end = 0; at + 12 <= bytes.length; at = end) {
    end = at + 12 + view.getUint32(at)
    if (end > bytes.length) return
    if (PNG_METADATA.test(textAt(bytes, at + 4, 30))) yield [at, end]
    if (textAt(bytes, at + 4, 4) !== 'eXIf') continue
    blankGps(bytes.subarray(at + 8, end - 4))
    view.setUint32(end - 4, checksumOf(bytes.subarray(at + 4, end - 4)))
  }
}

/** Blanks the metadata of a WebP in place, since its header says which kinds there are. */
function blankInWebp(bytes: Bytes): void {
  const view = viewOf(bytes)
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = view.getUint32(at + 4, true)
    const content = bytes.subarray(at + 8, at + 8 + size)
    const type = textAt(bytes, at, 4)
    if (type === 'EXIF') blankGps(content)
    if (type === 'XMP ') content.fill(0x20)
    at += 8 + size + (size % 2)
  }
}

/** Finds the EXIF data of a HEIC or AVIF by how it begins. */
function blankInHeic(bytes: Bytes): void {
  const text = new TextDecoder('latin1').decode(bytes)
  for (const beginning of ['Exif\0\0II*\0', 'Exif\0\0MM\0*']) {
    const at = text.indexOf(beginning)
    if (at >= 0) blankGps(bytes.subarray(at, at + MAX_EXIF_BYTES))
  }
}

function cutsIn(bytes: Bytes): Iterable<Range> {
  const start = textAt(bytes, 0, 12)
  if (start.startsWith('\xff\xd8')) return cutsInJpeg(bytes)
  if (start.startsWith('\x89PNG')) return cutsInPng(bytes)
  if (start.startsWith('RIFF') && start.endsWith('WEBP')) blankInWebp(bytes)
  if (start.startsWith('ftyp', 4)) blankInHeic(bytes)
  return []
}

/**
 * What remains of a picture without the place where it was taken: its GPS data is blank, and XMP, which may repeat it,
 * is left out. All else stays, also the orientation. Changes the given bytes.
 */
export function stripLocation(bytes: Bytes): Bytes[] {
  const parts: Bytes[] = []
  let kept = 0
  for (const [from, to] of cutsIn(bytes)) {
    parts.push(bytes.subarray(kept, from))
    kept = to
  }
  return [...parts, bytes.subarray(kept)]
}
