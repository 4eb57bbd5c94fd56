/** The first and the last byte. */
export interface ByteRange {
  start: number
  end: number
}

/** What an upload brings. */
export interface Announced {
  contentType: string
  size: number
}

/**
 * Where the bytes of files are: in the data folder, or in a bucket. The backend generates their names, so that no user
 * input reaches them.
 */
export interface FileStore {
  /** Stores the complete file at this path, which may be gone afterwards. */
  keep(path: string, file: string): Promise<void>
  has(file: string): Promise<boolean>
  /** Null if there is no such file. */
  read(file: string, range?: ByteRange | null): Promise<ReadableStream<Uint8Array> | null>
  remove(file: string): Promise<void>
  /** An address that takes exactly this by PUT, straight from a browser. */
  uploadAddress?(file: string, announced: Announced, seconds: number): Promise<string>
}
