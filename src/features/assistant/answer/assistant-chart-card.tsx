/*
 * Frames an assistant chart with its title and, in the compact form, a button that opens a larger
 * copy in a dialog. The card and the dialog draw the same spec through `SizedChart`, which sets
 * the height and the level of detail.
 */
import { Maximize2 } from 'lucide-react'
import { Suspense, useState } from 'react'
import type { AssistantChartSpec } from '@/services/assistant/assistant-conversations'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { lazyPart } from '@/ui/lazy-part'

/**
 * Loaded on first use, which keeps the charting code out of the bundle that shows the card.
 */
const AssistantChart = lazyPart(() => import('./assistant-chart'))

const HEIGHTS = { compact: 170, roomy: 300, modal: 380 }

/**
 * The wrapper has the chart's full height from the start, so the card does not jump when the lazy
 * part arrives. Only 'compact' is drawn without the expanded detail.
 */
function SizedChart({ chart, size }: { chart: AssistantChartSpec; size: keyof typeof HEIGHTS }) {
  return (
    <div style={{ height: HEIGHTS[size] }}>
      <Suspense>
        <AssistantChart chart={chart} height={HEIGHTS[size]} expanded={size !== 'compact'} />
      </Suspense>
    </div>
  )
}

export function AssistantChartCard({ chart, roomy = false }: { chart: AssistantChartSpec; roomy?: boolean }) {
  const [isEnlarged, setIsEnlarged] = useState(false)
  const { title, subtitle } = chart
  // A chart without rows or without series draws nothing, not even its frame. The check follows
  // the hook so that the hook runs on each render.
  if (!chart.rows?.length || !chart.series?.length) return null
  return (
    <figure aria-label={title} className="rounded-lg border border-line bg-surface p-2.5">
      <figcaption className={cn('mb-2 flex items-center gap-2', roomy ? 'text-sm' : 'text-xs')}>
        <div className="min-w-0 flex-1">
          <p className="truncate font-semibold">{title}</p>
          {subtitle && <p className="text-ink-faint">{subtitle}</p>}
        </div>
        {!roomy && (
          <IconButton
            size="sm"
            label={`Expand chart: ${title}`}
            title="View full size"
            icon={<Maximize2 />}
            onClick={() => setIsEnlarged(true)}
          />
        )}
      </figcaption>
      <SizedChart chart={chart} size={roomy ? 'roomy' : 'compact'} />
      {isEnlarged && (
        <Dialog
          title={title}
          description={subtitle}
          closeLabel="Close chart"
          className="sm:max-w-4xl"
          onClose={() => setIsEnlarged(false)}
        >
          <SizedChart chart={chart} size="modal" />
        </Dialog>
      )}
    </figure>
  )
}
