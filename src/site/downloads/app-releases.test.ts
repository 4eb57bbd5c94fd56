/*
 * Pins the rounding of formatReleaseSize on both sides of its 10 MB switch, and checks that
 * latestReleases keeps one release per platform in its own order, not the order given.
 */
import { expect, test } from 'vitest'
import { type AppRelease, formatReleaseSize, latestReleases } from './app-releases'

const MB = 1024 ** 2

test.each([
  [null, undefined],
  [0, undefined],
  [MB - 1, '1.0 MB'],
  [9.96 * MB, '10.0 MB'],
  [10 * MB, '10 MB'],
  [10.5 * MB, '11 MB'],
])('%s bytes read %s', (bytes, text) => {
  expect(formatReleaseSize(bytes)).toBe(text)
})

test('each listed platform gets its last release, in display order', () => {
  const release = (platform: AppRelease['platform'], version: string) => ({
    platform,
    version,
    url: null,
    sizeBytes: null,
    sha256: null,
    publishedAt: null,
  })
  // The first linux entry loses to the later one; macos and android, absent from the input, add
  // nothing.
  expect(latestReleases([release('linux', '1'), release('windows', '1'), release('linux', '2')])).toEqual([
    release('windows', '1'),
    release('linux', '2'),
  ])
})
