/** The player's address for a YouTube or Vimeo link; null for any other. */
export function convertToEmbedUrl(link: string): string | null {
  const youtube = link.match(/(?:youtube\.com\/(?:watch\?v=|embed\/)|youtu\.be\/)([\w-]{11})/)
  if (youtube) return `https://www.youtube.com/embed/${youtube[1]}`
  const vimeo = link.match(/vimeo\.com\/(?:video\/)?(\d+)/)
  return vimeo && `https://player.vimeo.com/video/${vimeo[1]}`
}

const VIDEO_PLAYERS = ['https://www.youtube.com/embed/', 'https://player.vimeo.com/video/']
const POST_PLAYERS = ['https://www.instagram.com/p/', 'https://platform.twitter.com/embed/']

/** As written and as parsed: in a frame "https:host/…" is a path of this site, and ".." leaves the player. */
const isUnder = (prefixes: string[], url: unknown) =>
  typeof url === 'string' &&
  URL.canParse(url) &&
  prefixes.some((prefix) => url.startsWith(prefix) && new URL(url).href.startsWith(prefix))

/** Only the services' own players, over https, are ever framed. */
export const isVideoPlayer = (url: unknown) => isUnder(VIDEO_PLAYERS, url)
export const isEmbedPlayer = (url: unknown) => isVideoPlayer(url) || isUnder(POST_PLAYERS, url)
