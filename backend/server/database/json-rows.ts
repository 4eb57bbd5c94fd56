/** In bytes; a browser can't do much with a longer response either. */
export const LONGEST = 64_000_000

/**
 * The rows of a select, each as JSON named `r`. The statement ends where they come to more than a response may hold,
 * together with what is in `beside`: a list is built in the memory of the database, which others need too.
 */
export function jsonRows(select: string, beside: string[] = []): string {
  const bytes = [
    'sum(pg_column_size(r)) over (rows unbounded preceding)',
    ...beside.map((json) => `coalesce(pg_column_size(${json}), 0)`),
  ]
  return `(select case when ${bytes.join(' + ')} > ${LONGEST} then app.refuse_length() else r end as r
    from (select row_to_json(r) as r from (${select}) r offset 0) r) r`
}
