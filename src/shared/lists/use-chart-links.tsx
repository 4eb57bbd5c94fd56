import { Link, useNavigate } from 'react-router'
import type { ChartProps } from '@/ui/chart-types'

/** For a chart whose rows hold, in `to`, the address of the list that each of them counts. */
export function useChartLinks(): NonNullable<ChartProps['links']> {
  const navigate = useNavigate()
  return {
    open: ({ to }) => {
      if (to) void navigate(String(to))
    },
    wrap: ({ to }, name) =>
      to ? (
        <Link
          to={String(to)}
          className="focus-ring inline-flex items-center gap-1.5 rounded-sm hover:text-ink hover:underline pointer-coarse:min-h-11"
        >
          {name}
        </Link>
      ) : (
        name
      ),
  }
}
