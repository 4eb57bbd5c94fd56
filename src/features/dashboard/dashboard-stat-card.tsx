import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { Skeleton } from '@/ui/skeleton'

interface DashboardStatCardProps {
  title: string
  /** Undefined while loading. */
  value: string | undefined
  error?: string
  /** What the figure covers. */
  caption: string
  icon: ReactNode
  /** The page that lists what is counted: the card leads there for those who may open it. */
  to?: string
}

export function DashboardStatCard({ title, value, error, caption, icon, to }: DashboardStatCardProps) {
  const { mayOpen } = usePermissions()
  return (
    <section
      aria-label={title}
      className="@container relative min-w-0 rounded-xl border border-line bg-surface p-4 transition-colors has-[a:hover]:border-ink-faint sm:px-5"
    >
      <div className="flex items-center justify-between gap-2">
        <p className="truncate font-medium text-ink-soft text-sm @max-[10rem]:text-xs">
          {to && mayOpen(to) ? (
            <Link to={to} className="focus-ring rounded-sm after:absolute after:inset-0">
              {title}
            </Link>
          ) : (
            title
          )}
        </p>
        <span
          aria-hidden="true"
          className="grid size-8 shrink-0 place-items-center rounded-lg bg-brand-50 text-brand-700 @max-[10rem]:size-6 [&_svg]:size-4"
        >
          {icon}
        </span>
      </div>
      <div className="mt-1 flex h-9 items-center">
        {error ? (
          <p className="text-danger-ink text-sm">{error}</p>
        ) : value === undefined ? (
          <Skeleton className="h-6 w-2/3" />
        ) : (
          <p
            title={value}
            // An amount that lacks its last digits reads as another one: long ones are set smaller.
            style={{ fontSize: `clamp(0.75rem, ${Math.min(11.5, 165 / value.length)}cqw, 1.75rem)` }}
            className="truncate font-semibold text-ink leading-9 tracking-tight tabular-nums"
          >
            {value}
          </p>
        )}
      </div>
      <p className="truncate text-ink-faint text-xs">{caption}</p>
    </section>
  )
}
