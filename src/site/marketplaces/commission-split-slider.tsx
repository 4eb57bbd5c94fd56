/*
 * Shows how a fixed three-seller cart divides as the visitor drags a commission rate. The rate in
 * basis points is the only state; each change re-renders and runs splitCart again, so the payouts
 * and the commission are derived and cannot drift from the slider.
 */
import { type CSSProperties, useState } from 'react'
import { Dot, Line, Panel } from '../blocks/mock-ups'
import './commission-split-slider.css'
import { SPLIT_CART_TOTAL_CENTS, splitCart } from './split-cart'

/**
 * Amounts stay whole cents until this point and are divided only for display, so 5104 becomes
 * $51.04.
 */
const formatCents = (cents: number) =>
  (cents / 100).toLocaleString('en-US', { style: 'currency', currency: 'USD' })

export function CommissionSplitSlider() {
  const [basisPoints, setBasisPoints] = useState(1200)
  // At the starting 1200 basis points the payouts are 5104, 7392 and 11088 cents and the
  // commission is 3216, which together make the 26800-cent total.
  const { lines, commission } = splitCart(basisPoints)
  const rate = `${basisPoints / 100}%`
  // The filled part of the track is worked out by hand from the input's bounds: (1200 - 500) / 20
  // gives 35%, and 2500 gives 100%. Changing min or max therefore means changing this formula and
  // the 5% and 25% captions as well.
  return (
    <Panel
      title="One cart · 3 sellers"
      aside={formatCents(SPLIT_CART_TOTAL_CENTS)}
      foot="Worked out for every order. You transfer each seller’s share."
    >
      <p className="-mt-2 text-(--lp-ink-3)">Drag your rate to see the split.</p>
      <div className="lp-tile mb-1 bg-(--lp-bg)">
        <Line
          label={<label htmlFor="mkt-rate">Your commission rate</label>}
          value={<span className="lp-figure text-(--lp-blue)">{rate}</span>}
        />
        <input
          id="mkt-rate"
          type="range"
          className="mkt-rate-range"
          min={500}
          max={2500}
          step={50}
          value={basisPoints}
          aria-valuetext={`${rate} commission`}
          onChange={(event) => setBasisPoints(event.target.valueAsNumber)}
          style={{ '--filled': `${(basisPoints - 500) / 20}%` } as CSSProperties}
        />
        <div className="lp-caption -mt-2 flex justify-between">
          <span>5%</span>
          <span>25%</span>
        </div>
      </div>
      {lines.map(({ seller, item, colour, cents, payout }) => (
        <Line
          key={seller}
          icon={<Dot colour={colour} />}
          label={seller}
          note={
            <p className="truncate">
              {item} · {formatCents(cents)}
            </p>
          }
          value={formatCents(payout)}
        />
      ))}
      <Line
        className="border-(--lp-line-strong) border-t pt-3"
        icon={<Dot colour="var(--lp-blue)" />}
        label="Your commission"
        value={<b className="text-(--lp-blue)">{formatCents(commission)}</b>}
      />
    </Panel>
  )
}
