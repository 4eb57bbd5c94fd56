/*
 * Lays out the hub demo: a core surrounded by tool buttons, with an event feed beside it. React
 * renders the buttons and leaves the wire layer, the connection count and the feed list empty;
 * startIntegrationHub then finds them by their hub- class names and fills them through the DOM.
 * Renaming one of those classes here therefore breaks the demo without a type error.
 */
import clsx from 'clsx'
import type { CSSProperties } from 'react'
import { Dot, LiveDot } from '../blocks/mock-ups'
import { useDemo } from '../kit/use-demo'
import { HUB_NODES, HUB_SIZE } from './hub-nodes'
import './integration-hub.css'
import { startIntegrationHub } from './start-integration-hub'

/**
 * Turns a drawing coordinate into a whole percentage, so that a button follows the card as it
 * resizes. For Stripe, 68 of 620 gives 11% and 55 of 420 gives 13%.
 */
const share = (part: number, whole: number) => `${Math.round((part / whole) * 100)}%`

export function IntegrationHub() {
  // The ref has to sit on an element that encloses both cards, because the start function looks up
  // the wires and the feed below this one root.
  const root = useDemo<HTMLDivElement>(startIntegrationHub)
  const { width, height } = HUB_SIZE
  // With preserveAspectRatio="none" the drawing stretches to the full box in both directions,
  // which keeps wire ends under buttons placed by percentage. Buttons must stay in HUB_NODES
  // order, as clicks are resolved by position. The count, feed and wire elements have no React
  // children, so a later render does not overwrite what the demo put there.
  return (
    <div ref={root} className="grid gap-5 lg:grid-cols-[minmax(0,1fr)_360px]">
      <div className="lp-card p-4 md:p-6">
        <div className="relative h-[340px] md:h-[420px]">
          <svg
            aria-hidden="true"
            className="hub-wires absolute size-full"
            viewBox={`0 0 ${width} ${height}`}
            preserveAspectRatio="none"
          />
          <div className="-translate-1/2 absolute top-1/2 left-1/2 grid size-26 place-content-center justify-items-center gap-0.5 rounded-3xl bg-(--lp-dark) text-white shadow-xl md:size-32">
            <img src="/branding/mv-bag-blue.png" alt="" className="mb-1 h-8" />
            <span className="font-semibold text-sm">Merovant</span>
            <span className="hub-count lp-mono text-(--lp-dark-text) text-[11px]" />
          </div>
          {HUB_NODES.map(({ key, label, x, y, colour, isDefault }) => (
            <button
              key={key}
              type="button"
              className={clsx('hub-node', isDefault && 'default')}
              style={{ left: share(x, width), top: share(y, height), '--node': colour } as CSSProperties}
            >
              <Dot square colour={colour} />
              {label}
              {isDefault && <span className="lp-tag lp-tag--gray px-1.5 py-0 text-[10px]">default</span>}
              <span aria-hidden="true" className="hub-badge">
                ✓
              </span>
            </button>
          ))}
        </div>
      </div>
      <div className="lp-card min-h-[430px] overflow-hidden p-0">
        <div className="flex items-center gap-2 border-(--lp-line) border-b px-5 py-4">
          <span className="mr-auto font-semibold text-sm">Live event feed</span>
          <LiveDot />
          <span className="lp-mono text-(--lp-ink-3) text-xs">streaming</span>
        </div>
        <ul className="hub-feed" />
        <p className="hub-empty lp-small p-10 text-center">
          Connect a tool to watch the events Merovant streams to it in real time.
        </p>
      </div>
    </div>
  )
}
