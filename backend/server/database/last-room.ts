import type { Engine } from './engine.ts'
import { diskFull, ROOM_FOR_SALES, roomIn } from './room.ts'
import { currentSender } from './sender.ts'

const CHECKED_EVERY_MS = 1000
const HOUR_MS = 3_600_000
/** Of the room that is left, in an hour. */
const SHARE_OF_A_SENDER = 1 / 10
/** A sale takes up to 30 KB. Whoever runs as root may write also where no room is reported. */
const LEAST_SHARE = 5 * 1024 ** 2
/** The program itself, and whoever holds its key. */
const TRUSTED = new Set(['', 'service_role'])

/**
 * How much has gone into the write-ahead log, in bytes. The images of whole pages don't count: the first change after each
 * checkpoint makes them, so a till that sells once a minute would write 200 KB a sale, and the log uses its files again.
 */
async function writtenBy(engine: Engine): Promise<number> {
  await engine.query('select pg_stat_force_next_flush()')
  const { rows } = await engine.query<{ bytes: number }>(
    'select (wal_bytes - wal_fpi_bytes)::float8 as bytes from pg_stat_wal',
  )
  return rows[0]?.bytes ?? 0
}

/**
 * On a disk that is nearly full, one sender could take the rest within a minute, and nobody could sell any more. So each
 * may write a part of it only. While there is room, nothing is counted.
 */
export class LastRoom {
  private room = Number.POSITIVE_INFINITY
  private checkedAt = Number.NEGATIVE_INFINITY
  private countedSince = 0
  private readonly written = new Map<string, number>()

  constructor(private readonly folder: string) {}

  private async isScarce(): Promise<boolean> {
    const now = performance.now()
    if (now - this.checkedAt > CHECKED_EVERY_MS) {
      this.checkedAt = now
      this.room = await roomIn(this.folder)
    }
    if (now - this.countedSince > HOUR_MS) {
      this.countedSince = now
      this.written.clear()
    }
    return this.room < ROOM_FOR_SALES
  }

  /** Runs the work, which may only read where the present sender has had its part. */
  async share<T>(engine: Engine, work: () => Promise<T>): Promise<T> {
    const { name, writesAs = name } = currentSender()
    if (TRUSTED.has(writesAs) || !(await this.isScarce())) return work()
    const usedBytes = this.written.get(writesAs) ?? 0
    const mayWrite = usedBytes < Math.max(this.room * SHARE_OF_A_SENDER, LEAST_SHARE)
    if (!mayWrite) await engine.exec('set default_transaction_read_only = on')
    const start = await writtenBy(engine)
    try {
      return await work()
    } catch (error) {
      throw !mayWrite && Object(error).code === '25006' ? diskFull() : error
    } finally {
      if (!engine.crash) {
        this.written.set(writesAs, usedBytes + (await writtenBy(engine)) - start)
        if (!mayWrite) await engine.exec('set default_transaction_read_only = off')
      }
    }
  }
}
