import { cn } from '@/ui/cn'

/** The keys of a shortcut, parted by spaces: "Ctrl K". */
export function Kbd({ keys, className }: { keys: string; className?: string }) {
  return (
    <span className={cn('inline-flex gap-0.5', className)}>
      {keys.split(' ').map((key) => (
        <kbd
          key={key}
          className="inline-grid h-5 min-w-5 place-items-center rounded-sm border border-line-strong bg-surface px-1 font-sans text-ink-soft text-xs"
        >
          {key}
        </kbd>
      ))}
    </span>
  )
}
