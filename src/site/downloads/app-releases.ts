/**
 * Keeps the list of app builds per platform and turns it into what the downloads page shows. The
 * order of this array is the display order, and the Platform type is derived from it, so a
 * platform added here must also get a label and a blurb before the code compiles. latestReleases
 * reduces the list to one entry per platform; formatReleaseSize words its size.
 */
const DOWNLOAD_PLATFORM_ORDER = ['windows', 'macos', 'android', 'linux'] as const
type Platform = (typeof DOWNLOAD_PLATFORM_ORDER)[number]

export interface AppRelease {
  platform: Platform
  version: string
  /** Null while the platform has no build. */
  url: string | null
  sizeBytes: number | null
  sha256: string | null
  publishedAt: string | null
}

/**
 * The version here is only a filler for the type: the page prints a version only when url is set.
 */
const UNPUBLISHED = { version: '0.1.0', url: null, sizeBytes: null, sha256: null, publishedAt: null }

/** The published builds. Fill in a platform's entry when its installer is uploaded. */
export const APP_RELEASES: AppRelease[] = [
  { platform: 'windows', ...UNPUBLISHED },
  { platform: 'macos', ...UNPUBLISHED },
  { platform: 'android', ...UNPUBLISHED },
  { platform: 'linux', ...UNPUBLISHED },
]

export const DOWNLOAD_PLATFORM_LABELS: Record<Platform, string> = {
  windows: 'Windows',
  macos: 'macOS',
  android: 'Android',
  linux: 'Linux',
}

export const DOWNLOAD_PLATFORM_BLURBS: Record<Platform, string> = {
  windows: 'For the computer at your counter.',
  macos: 'For your Mac.',
  android: 'For the phone or tablet in your pocket.',
  linux: 'For a Linux computer.',
}

/** The last entry of each platform, in display order. */
export function latestReleases(releases: AppRelease[]): AppRelease[] {
  // A later entry overwrites an earlier one with the same key, so position in the array decides,
  // not version or publishedAt. New builds therefore go after older ones.
  const byPlatform = new Map(releases.map((release) => [release.platform, release]))
  // The empty array makes flatMap drop a platform that has no entry.
  return DOWNLOAD_PLATFORM_ORDER.flatMap((platform) => byPlatform.get(platform) ?? [])
}

export function formatReleaseSize(sizeBytes: number | null): string | undefined {
  // Covers 0 as well as null, so an unknown size never reads as "0.0 MB".
  if (!sizeBytes) return undefined
  const megabytes = sizeBytes / 1024 ** 2
  // The switch tests the unrounded value: 9.96 is below 10 and reads "10.0 MB", while 10.5 reads
  // "11 MB".
  return `${megabytes < 10 ? megabytes.toFixed(1) : Math.round(megabytes)} MB`
}
