import { statfs } from 'node:fs/promises'

/** The embedded database breaks down where it can't write its log, whose files have 16 MB. */
export const LEAST_ROOM = 2 * 16 * 1024 ** 2

/** What uploads leave free: without it no till could save a sale. */
export const ROOM_FOR_SALES = 500 * 1024 ** 2

/** In bytes; without end where the file system doesn't tell. */
export async function roomIn(folder: string): Promise<number> {
  const { blocks, bavail, bsize } = await statfs(folder)
  return blocks ? bavail * bsize : Number.POSITIVE_INFINITY
}

export const hasRoom = async (folder: string, bytes = LEAST_ROOM) => (await roomIn(folder)) >= bytes

/** How the system and PostgreSQL say that the disk, or what one may use of it, is full. */
export const DISK_FULL = ['ENOSPC', 'EDQUOT', '53100']

export const diskFull = () => Object.assign(new Error('The disk is full'), { code: '53100' })

export const isDiskFull = (error: unknown): boolean => DISK_FULL.includes(Object(error).code)
