/** The fallback for a record whose name isn't known. */
export function ShortId({ id }: { id: string | null }) {
  return id ? <span className="font-mono text-xs">{id.slice(0, 8)}</span> : '—'
}
