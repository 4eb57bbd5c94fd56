/*
 * Shows how sales run through one engine, as a diagram that steps through scenarios by itself. A
 * single playback state feeds the tabs, the drawing, the two log lines and the totals. A timer
 * moves it on one step at a time while the section is in view and motion isn't reduced; a tab
 * replaces it with the start of another scenario. The rules for moving on live in the playback
 * functions, so the component decides just when to call them.
 */
import { ChevronsLeftRight } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useMediaQuery } from '@/ui/use-media-query'
import { LiveDot } from '../../blocks/mock-ups'
import { Eyebrow } from '../../kit/eyebrow'
import { usePrefersReducedMotion } from '../../kit/use-prefers-reduced-motion'
import './diagram.css'
import { ECOSYSTEM_SCENARIOS } from './ecosystem'
import { EcosystemDrawing } from './ecosystem-drawing'
import { advance, delayOf, OPENING, startScenario } from './playback'

/**
 * Belongs inside a dl, as its div holds a term and its description.
 */
function DiagramStat({ label, value }: { label: string; value: string }) {
  return (
    <div>
      <dt className="lp-caption text-[9.5px]">{label}</dt>
      <dd className="font-semibold text-[14px]">{value}</dd>
    </div>
  )
}

/** Plays its scenarios only while it is in view. */
export function EcosystemDiagram() {
  const section = useRef<HTMLElement>(null)
  const prefersReducedMotion = usePrefersReducedMotion()
  // Besides shortening two labels, this makes the scrolling area focusable, so that it can be
  // scrolled from the keyboard, and allows the drag hint.
  const narrow = useMediaQuery('(max-width: 760px)')
  const [playback, setPlayback] = useState(OPENING)
  // Starts as false, so no step is timed until the observer has reported. Where
  // IntersectionObserver doesn't exist it stays false: the diagram rests on its opening step and
  // the tabs still work.
  const [visible, setVisible] = useState(false)
  // Set by the first scroll and not reset, so the drag hint stays away once the reader has found
  // out how to move the diagram.
  const [panned, setPanned] = useState(false)
  const { scenario, step } = playback

  useEffect(() => {
    if (!section.current || typeof IntersectionObserver === 'undefined') return
    // One call can bring several queued entries for the section; the last is the newest, so the
    // earlier ones are ignored.
    const observer = new IntersectionObserver(
      (entries) => setVisible(entries.at(-1)?.isIntersecting ?? false),
      { threshold: 0.15 },
    )
    observer.observe(section.current)
    return () => observer.disconnect()
  }, [])
  // Sets one timer per step. Each advance gives a new playback object, which runs this effect
  // again and so times the following step.
  useEffect(() => {
    if (prefersReducedMotion || !visible) return
    // Passing advance itself as the updater applies it to the state current at that moment, not to
    // the one this effect captured.
    const timer = setTimeout(() => setPlayback(advance), delayOf(playback))
    // Clearing on every change gives a scenario chosen from a tab the full delay for its first
    // step. Leaving the view also clears the timer but keeps the playback, so on return the same
    // step waits its whole delay again.
    return () => clearTimeout(timer)
  }, [playback, visible, prefersReducedMotion])

  return (
    <section ref={section} className="lp-section lp-band">
      <div className="lp-container">
        <Eyebrow plain>
          <LiveDot className="size-1.5" /> The ecosystem · live
        </Eyebrow>
        <p className="mv-eco-statement">
          However a sale reaches you, it runs through the same engine.{' '}
          <span className="show-muted font-normal">
            Every way of selling shares one catalog, one stock count, one ledger and one view of the customer.
          </span>
        </p>
        <div className="mv-eco-tabs">
          {ECOSYSTEM_SCENARIOS.map((one) => (
            <button
              key={one.id}
              type="button"
              aria-pressed={one === scenario}
              onClick={() => setPlayback((shown) => startScenario(shown, one))}
            >
              {one.label}
            </button>
          ))}
        </div>
        <div className="overflow-hidden rounded-[16px] border border-(--lp-line) bg-(--lp-surface)">
          <div className="show-row lp-mono border-(--lp-line-soft) border-b px-5 py-3 text-[12px]">
            <span className="show-muted flex flex-none items-center gap-2">
              <span className="show-dot" /> {narrow ? 'Live' : 'Live · ecosystem simulation'}
            </span>
            <span className="truncate text-(--lp-blue)">{scenario.label}</span>
          </div>
          <div className="mv-eco-pan" tabIndex={narrow ? 0 : undefined} onScroll={() => setPanned(true)}>
            <EcosystemDrawing label={scenario.label} step={step} still={prefersReducedMotion} />
          </div>
          {narrow && !panned && (
            <div className="lp-mono show-muted flex items-center justify-center gap-2 pb-3 text-[11px]">
              <ChevronsLeftRight size={14} aria-hidden="true" /> drag to explore the diagram
            </div>
          )}
          <div className="mv-eco-strip">
            <div className="min-w-0 flex-1">
              <div className="truncate text-[13px]">
                <span className="text-(--lp-blue)">›</span> {step.log}
              </div>
              <div className="show-muted mt-1 truncate text-[11.5px]">› {playback.previousLog}</div>
            </div>
            <dl>
              <DiagramStat label="ORDERS" value={String(playback.orders)} />
              <DiagramStat label="SETTLED" value={`$${playback.settled.toFixed(2)}`} />
              <DiagramStat
                label={narrow ? 'ROAS' : 'RETURN ON AD SPEND'}
                value={`${playback.roas.toFixed(1)}×`}
              />
            </dl>
          </div>
        </div>
      </div>
    </section>
  )
}
