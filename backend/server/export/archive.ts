import { strToU8, Zip, ZipDeflate } from 'fflate'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { saveFile } from '../storage/files.ts'
import { csvLine, listDataSets, readBatches } from './data-sets.ts'

/** Without it, spreadsheet programs don't read a CSV file as UTF-8. */
const BYTE_ORDER_MARK = '\uFEFF'

type RowCounts = Record<string, number>

export const archiveName = (exportId: string) => `exports/${exportId}.zip`

async function* zipChunks(database: Queries, storeId: string, counts: RowCounts, signal?: AbortSignal) {
  const readyChunks: Uint8Array[] = []
  const zip = new Zip((error, chunk) => {
    if (error) throw error
    readyChunks.push(chunk)
  })
  for (const dataSet of await listDataSets(database)) {
    const file = new ZipDeflate(dataSet.file, { level: 3 })
    zip.add(file)
    file.push(strToU8(BYTE_ORDER_MARK + csvLine(dataSet.columns.map(({ name }) => name))))
    let rows = 0
    for await (const lines of readBatches(database, storeId, dataSet)) {
      signal?.throwIfAborted()
      rows += lines.length
      if (lines.length > 0) file.push(strToU8(lines.join('')))
      yield* readyChunks.splice(0)
    }
    file.push(new Uint8Array(), true)
    counts[dataSet.file] = rows
  }
  zip.end()
  yield* readyChunks
}

/** Stores the archive without an owner, so that only a signed link opens it. Returns the rows in each file. */
export async function saveArchive(backend: Backend, exportId: string, storeId: string, signal?: AbortSignal) {
  const counts: RowCounts = {}
  const chunks = zipChunks(backend.database, storeId, counts, signal)
  await saveFile(
    backend,
    {
      bucket: 'documents',
      name: archiveName(exportId),
      contentType: 'application/zip',
      owner: {},
      cacheSeconds: 0,
      generated: true,
      replace: true,
    },
    new ReadableStream<Uint8Array>({
      async pull(stream) {
        const { value } = await chunks.next()
        if (value) stream.enqueue(value)
        else stream.close()
      },
    }),
  )
  return counts
}
