/*
 * Builds tiny picture files byte by byte, once with a place and once as they should look without
 * it, and compares the second with what stripLocation makes of the first. The helpers wrap the
 * same EXIF and XMP data in the containers of JPEG, PNG, WebP and HEIC, with correct lengths and
 * checksums. A second test expects files without a place, damaged ones and cut-off ones to come
 * back byte for byte.
 */
import { crc32 } from 'node:zlib'
import { expect, test } from 'vitest'
import { stripLocation } from './strip-location.ts'

const bytes = (hex: string) => Buffer.from(hex.replace(/\s/g, ''), 'hex')
const text = (characters: string) => Buffer.from(characters, 'latin1')
const join = (...parts: Uint8Array[]) => Buffer.concat(parts)

/** EXIF data with a camera's name, the orientation 6 and the place 1° 17′ 31.2″ S. */
function exif(order: string, hasPlace = true): Buffer {
  // The layout is fixed: header at 0, first directory with three entries at 8, GPS directory with
  // two at 50, coordinates at 80, camera name at 104. A directory takes 2 + 12 × entries + 4
  // bytes, so the first ends at 8 + 42 = 50.
  const data = Buffer.alloc(112)
  const short = (at: number, value: number) =>
    order === 'II' ? data.writeUInt16LE(value, at) : data.writeUInt16BE(value, at)
  const long = (at: number, value: number) =>
    order === 'II' ? data.writeUInt32LE(value, at) : data.writeUInt32BE(value, at)
  // Returns where the entry's value goes, so that the caller can write the value itself or an
  // offset to it.
  const entry = (at: number, tag: number, type: number, count: number) => {
    short(at, tag)
    short(at + 2, type)
    long(at + 4, count)
    return at + 8
  }
  data.write(order)
  short(2, 42)
  long(4, 8)
  short(8, 3)
  long(entry(10, 0x0110, 2, 8), 104)
  short(entry(22, 0x0112, 3, 1), 6)
  long(entry(34, 0x8825, 4, 1), 50)
  short(50, 2)
  data.write('Camera 7', 104)
  // The pointer and the count of two entries stay even without a place, because blanking clears
  // the entries and their values but not these.
  if (!hasPlace) return data
  data.write('S', entry(52, 1, 2, 2))
  // Three fractions of 8 bytes don't fit in the entry's 4, so it holds the offset 80 instead.
  long(entry(64, 2, 5, 3), 80)
  // Numerator and denominator alternate: 312 / 10 gives the 31.2 seconds.
  for (const [index, part] of [1, 1, 17, 1, 312, 10].entries()) long(80 + index * 4, part)
  return data
}

/** A white strip of 32 by 8 pixels, whose image data holds escaped bytes and a restart marker. */
const WHITE = bytes(`
  ffdb 0043 00 ${'01'.repeat(64)}
  ffc0 000b 08 0008 0020 01 01 11 00
  ffc4 0014 00 01 ${'00'.repeat(15)} 0b
  ffc4 0014 10 01 ${'00'.repeat(15)} 00
  ffdd 0004 0002
  ffda 0008 01 01 00 00 3f 00 7ff3ff00bf ffd0 7ff3ff00bf ffd9`)

function segment(content: Buffer): Buffer {
  const head = bytes('ffe1 0000')
  // The length of a JPEG segment counts its own two bytes but not the marker.
  head.writeUInt16BE(content.length + 2, 2)
  return join(head, content)
}
const jpeg = (...segments: Buffer[]) => join(bytes('ffd8'), ...segments.map(segment), WHITE)

function pngChunk(type: string, data: Buffer): Buffer {
  const chunk = join(Buffer.alloc(4), text(type), data, Buffer.alloc(4))
  chunk.writeUInt32BE(data.length)
  // The checksum covers type and data, not the length in front.
  chunk.writeUInt32BE(crc32(chunk.subarray(4, -4)), chunk.length - 4)
  return chunk
}
const png = (...chunks: Buffer[]) =>
  join(
    bytes('89504e470d0a1a0a'),
    pngChunk('IHDR', bytes('00000001 00000001 08 00 00 00 00')),
    ...chunks,
    pngChunk('IDAT', bytes('789c 63 68 00 00 00 82 00 81')),
    pngChunk('IEND', bytes('')),
  )

function webp(...chunks: [type: string, data: Buffer][]): Buffer {
  const parts = chunks.map(([type, data]) => {
    const head = join(text(type), Buffer.alloc(4))
    head.writeUInt32LE(data.length, 4)
    // Chunks start at even offsets, so odd data gets a zero byte that the size leaves out.
    return join(head, data, Buffer.alloc(data.length % 2))
  })
  const file = join(text('RIFF0000WEBP'), ...parts)
  // The RIFF size doesn't count the first 8 bytes, which are the name and the size itself.
  file.writeUInt32LE(file.length - 8, 4)
  return file
}

/**
 * EXIF is declared further down, which works because this is first called after that.
 */
const heic = (data: Buffer) =>
  join(text('\0\0\0\x10ftypheic\0\0\0\0infe\0\0Exif\0\0\0\0mdat\0\0\0\x06'), EXIF, data, text('pixels'))

const EXIF = text('Exif\0\0')
const XMP = text('http://ns.adobe.com/xap/1.0/\0<exif:GPSLatitude>1,17.52S</exif:GPSLatitude>')
const PIXELS: [string, Buffer] = ['VP8L', bytes('2f 00000000 88 88 08')]

test.each<[string, Buffer, Buffer]>([
  ...['II', 'MM'].map((order): [string, Buffer, Buffer] => [
    `a JPEG with ${order} data`,
    jpeg(join(EXIF, exif(order))),
    jpeg(join(EXIF, exif(order, false))),
  ]),
  ['a JPEG with XMP', jpeg(XMP, join(EXIF, exif('II')), XMP), jpeg(join(EXIF, exif('II', false)))],
  ['a motion photo', join(jpeg(), text('ftypmp42 ©xyz-1.2920+036.8220/')), jpeg()],
  [
    'a PNG',
    png(
      pngChunk('eXIf', exif('MM')),
      pngChunk('iTXt', join(text('XML:com.adobe.xmp\0\0\0\0\0'), XMP)),
      pngChunk('tEXt', text('Title\0Cup')),
    ),
    png(pngChunk('eXIf', exif('MM', false)), pngChunk('tEXt', text('Title\0Cup'))),
  ],
  [
    'a WebP',
    webp(['VP8X', Buffer.alloc(10, 12)], PIXELS, ['EXIF', exif('II')], ['XMP ', XMP]),
    webp(
      ['VP8X', Buffer.alloc(10, 12)],
      PIXELS,
      ['EXIF', exif('II', false)],
      ['XMP ', Buffer.alloc(XMP.length, ' ')],
    ),
  ],
  ...['II', 'MM'].map((order): [string, Buffer, Buffer] => [
    `a HEIC with ${order} data`,
    heic(exif(order)),
    heic(exif(order, false)),
  ]),
])('%s loses its place and nothing else', (_, taken, published) => {
  // The copy is needed because stripLocation writes into the bytes it is given.
  expect(join(...stripLocation(new Uint8Array(taken)))).toEqual(published)
})

test('files without a place, damaged ones and other formats stay as they are', () => {
  const whole = [jpeg(join(EXIF, exif('II', false))), png(), webp(PIXELS), text('GIF89a'), bytes('')]
  // A pointer to GPS data that leads to the start.
  const astray = jpeg(join(EXIF, exif('II', false)))
  // 42 is the GPS entry at 34 plus 8 for its value. Read as a directory, the start has 42 as its
  // first tag, above the last GPS tag 31, so nothing may be blanked.
  astray.writeUInt32LE(0, astray.indexOf('II*') + 42)
  // Every beginning of every file, from no bytes to all but the last.
  const cutOff = whole.flatMap((file) => Array.from(file, (_, length) => file.subarray(0, length)))
  for (const file of [...whole, astray, ...cutOff])
    expect(join(...stripLocation(new Uint8Array(file))).equals(file)).toBe(true)
})
