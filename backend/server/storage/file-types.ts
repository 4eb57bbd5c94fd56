export type FileKind = 'image' | 'video' | 'document'

/** Every type that may be stored. HTML and scripts are excluded, since files are served from this origin. */
const TYPES: Record<string, { kind: FileKind; ending: string }> = {
  'image/jpeg': { kind: 'image', ending: 'jpg' },
  'image/jpg': { kind: 'image', ending: 'jpg' },
  'image/png': { kind: 'image', ending: 'png' },
  'image/gif': { kind: 'image', ending: 'gif' },
  'image/webp': { kind: 'image', ending: 'webp' },
  'image/avif': { kind: 'image', ending: 'avif' },
  'image/heic': { kind: 'image', ending: 'heic' },
  'image/svg+xml': { kind: 'image', ending: 'svg' },
  'video/mp4': { kind: 'video', ending: 'mp4' },
  'video/webm': { kind: 'video', ending: 'webm' },
  'video/ogg': { kind: 'video', ending: 'ogv' },
  'video/quicktime': { kind: 'video', ending: 'mov' },
  'application/pdf': { kind: 'document', ending: 'pdf' },
  'text/plain': { kind: 'document', ending: 'txt' },
  'text/csv': { kind: 'document', ending: 'csv' },
  'application/msword': { kind: 'document', ending: 'doc' },
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': {
    kind: 'document',
    ending: 'docx',
  },
  'application/vnd.ms-excel': { kind: 'document', ending: 'xls' },
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': { kind: 'document', ending: 'xlsx' },
}

export const PHOTOS = ['image/jpeg', 'image/jpg', 'image/png', 'image/gif', 'image/webp']

/** The type alone, without its parameters. */
export const bareType = (type: string) => type.split(';', 1)[0]?.trim().toLowerCase() ?? ''

export const kindOfType = (type: string): FileKind | null => TYPES[bareType(type)]?.kind ?? null

/** A URL-safe file name with the extension of its MIME type. */
export function safeFileName(name: string, type: string): string {
  const extension = TYPES[bareType(type)]?.ending ?? 'bin'
  const stem = name
    .replace(/^.*[/\\]/, '')
    .replace(/\.[^.]*$/, '')
    // Putting many thousands of accents in order would stop the server.
    .slice(0, 1000)
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^A-Za-z0-9_-]+/g, '-')
    .replace(/^-+|(?<!-)-+$/g, '')
    .slice(0, 80)
  return `${stem || 'file'}.${extension}`
}
