/**
 * Stacks a one-line title over an optional detail, cut after two lines; null renders no second
 * line.
 */
export function TitledCell({ title, detail }: { title: string; detail: string | null }) {
  return (
    <span className="flex min-w-0 flex-col">
      <span className="truncate font-medium text-ink">{title}</span>
      {detail && <span className="line-clamp-2 whitespace-normal text-ink-faint text-xs">{detail}</span>}
    </span>
  )
}
