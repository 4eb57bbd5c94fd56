/*
 * Shows an example business health score beside a column of buttons, one for each dimension of the
 * score. HealthCard keeps two pieces of state, the dimension being pointed at or focused and the
 * one pinned by a click, and derives from them the single dimension to show. Reading draws that
 * dimension, or the overall score when there is none, and its back link clears the pin through a
 * callback.
 */
import clsx from 'clsx'
import { useState } from 'react'
import { ArrowLink } from '../kit/arrow-link'
import { Eyebrow } from '../kit/eyebrow'
import {
  EXAMPLE_HEALTH_DIMENSIONS,
  EXAMPLE_HEALTH_SCORE,
  HEALTH_SCALE_HIGH,
  HEALTH_SCALE_LOW,
  type HealthDimension,
  healthScoreToTrackPercent,
  subScoreToHealthScore,
} from './example-health'

/**
 * A null dimension means the overall score, and switches the label, the screen-reader text and the
 * lower half of the panel together. The number sits in a polite live region, so a change of
 * reading is announced without interrupting the user.
 */
function Reading({ dimension, onBack }: { dimension: HealthDimension | null; onBack: () => void }) {
  // A dimension's sub-score is converted to the health scale first, so that the large figure, the
  // "/ high" beside it and the track below share one scale. The overall score is used as it
  // stands.
  const score = dimension ? subScoreToHealthScore(dimension.sub) : EXAMPLE_HEALTH_SCORE
  return (
    // As high as its longest reading: on a phone the buttons below must not move from under the finger.
    <div className="show-stack min-h-[500px] bg-(--lp-bg) p-[clamp(22px,3vw,40px)]">
      <div className="show-row min-h-9">
        <Eyebrow plain>{dimension?.label ?? 'Business Health'}</Eyebrow>
        {dimension && <span className="lp-index flex-none">{dimension.weight}% of the score</span>}
      </div>
      <div aria-live="polite" className="lp-mono">
        <span className="font-semibold text-[clamp(56px,6vw,84px)] leading-none tracking-tighter">
          {score}
        </span>
        <span className="show-muted"> / {HEALTH_SCALE_HIGH}</span>
        <span className="sr-only">
          {dimension ? `${dimension.label} sub-score, an example` : 'Overall example Business Health score'}
        </span>
      </div>
      <div>
        <div className="feat-track">
          <div style={{ width: `${healthScoreToTrackPercent(score)}%` }} />
        </div>
        <div className="show-row lp-index mt-2">
          <span>{HEALTH_SCALE_LOW}</span>
          <span>{HEALTH_SCALE_HIGH}</span>
        </div>
      </div>
      {dimension ? (
        <>
          <div>
            <div className="lp-caption show-good">What's helping</div>
            <p className="lp-small">{dimension.helping}</p>
          </div>
          <div>
            <div className="lp-caption text-(--lp-blue)">What to improve</div>
            <p className="lp-small">{dimension.improve}</p>
          </div>
          <p className="lp-small show-foot">
            An example of how one dimension reads.{' '}
            <ArrowLink onClick={onBack}>Back to the overall score</ArrowLink>
          </p>
        </>
      ) : (
        <>
          <p className="lp-body">
            One figure on the same 300–850 range as a credit score, computed from your store's own trading
            history. There is no questionnaire.
          </p>
          <p className="lp-small show-foot">
            A new store is judged on what it has done: a dimension it can't yet evidence is set aside, not
            counted as zero.
          </p>
        </>
      )}
    </div>
  )
}

/** An example score. Pointing at a dimension shows it; a click pins it. */
export function HealthCard() {
  // Set by pointer and by keyboard focus alike, so that tabbing through the buttons previews them
  // too.
  const [hoveredDimension, setHoveredDimension] = useState<HealthDimension | null>(null)
  const [pinnedDimension, setPinnedDimension] = useState<HealthDimension | null>(null)
  // The pin wins: with A pinned, pointing at B still shows A until B is clicked. Clicking A again
  // removes the pin, but A stays on show while the pointer rests on it, because it is still the
  // hovered one.
  const shownPart = pinnedDimension ?? hoveredDimension
  return (
    <div className="lp-card show-pair mv-reveal gap-0 overflow-hidden p-0">
      <Reading dimension={shownPart} onBack={() => setPinnedDimension(null)} />
      <div className="flex flex-col border-(--lp-line) max-md:border-t md:border-l">
        {EXAMPLE_HEALTH_DIMENSIONS.map((dimension) => {
          // Compared by identity, so the state must hold the very objects from
          // EXAMPLE_HEALTH_DIMENSIONS; a copy would never match.
          const on = dimension === shownPart
          const enter = () => setHoveredDimension(dimension)
          // Clears the preview only if it still belongs to this button. Say A has focus and the
          // pointer enters B: when A then loses focus, current is B and is kept, where a plain
          // null would blank it.
          const leave = () => setHoveredDimension((current) => (current === dimension ? null : current))
          return (
            <button
              key={dimension.key}
              type="button"
              className={clsx('feat-dimension', on && 'on')}
              aria-pressed={on}
              onPointerEnter={enter}
              onFocus={enter}
              onPointerLeave={leave}
              onBlur={leave}
              onClick={() => setPinnedDimension(pinnedDimension === dimension ? null : dimension)}
            >
              <span className="show-row lp-h4">
                {dimension.label} <span className="lp-mono font-medium text-[13px]">{dimension.weight}%</span>
              </span>
              <span className="lp-small mt-1 block text-(--lp-ink-2)">{dimension.what}</span>
              <span className={clsx('mt-1 block text-[12.5px]', !on && 'show-muted')}>
                {on
                  ? "Showing its sub-score, what's helping and what to improve."
                  : "See its sub-score, what's helping and what to improve."}
              </span>
            </button>
          )
        })}
      </div>
    </div>
  )
}
