/*
 * Plays a sample wholesale deal as five scenes, from the request to the payment. `runDealLedger`
 * holds the script and `DealLedger` the markup, and `SceneFrame` receives both. They are linked by
 * order and by class name: each script entry belongs to the `Scene` at the same position, and its
 * `enter` names the `sc-` classes of the elements it reveals or relabels.
 */
import { Line, LiveDot, Meter } from '../blocks/mock-ups'
import { playScenes } from '../blocks/play-scenes'
import { Scene, SceneFrame } from '../blocks/scene-frame'

/**
 * Made once for the module, so `SceneFrame` gets the same function at every render. Adding or
 * moving an entry means doing the same with the `Scene` elements below.
 */
const runDealLedger = playScenes([
  {
    label: 'Requested',
    duration: 2700,
    // The chip of this scene has its text and tone in the markup, as nothing relabels it.
    enter({ reveal }) {
      reveal('.sc-rise', 140, 200)
      reveal('.sc-pop', 760)
    },
  },
  {
    label: 'Quoted',
    duration: 2800,
    // The button is empty in the markup, so both of its texts come from here: "Send quote" and
    // then "✓ Quoted".
    enter({ reveal, relabel }) {
      reveal('.sc-rise', 140, 160)
      relabel('.sc-button', ['Send quote', 'blue'], ['✓ Quoted', 'green'], 1150)
    },
  },
  {
    label: 'Ordered',
    duration: 2700,
    enter({ reveal, relabel }) {
      reveal('.sc-pop', 200)
      relabel('.sc-chip', ['Accepting…', 'grey'], ['PO #1043 confirmed', 'green'], 950)
    },
  },
  {
    label: 'Invoiced',
    duration: 2800,
    enter({ reveal, relabel }) {
      reveal('.sc-rise', 220)
      relabel('.sc-chip', ['Sending…', 'grey'], ['Invoiced · Net 30', 'blue'], 1000)
    },
  },
  {
    label: 'Paid',
    duration: 3000,
    enter({ reveal, relabel }) {
      relabel('.sc-chip', ['Awaiting payment', 'grey'], ['✓ Paid', 'green'], 700)
      reveal('.sc-fill', 760)
    },
  },
])

/**
 * Where a card is revealed as a whole, `sc-pop` or `sc-rise` is added to it; in the first two
 * scenes the parts inside carry these classes instead.
 */
const PANEL = 'lp-tile grid gap-4 p-5'

export function DealLedger() {
  // Used in three scenes, and React makes a separate DOM node for each. It has no text of its own;
  // the words come from the `relabel` call of the scene.
  const chip = <span className="sc-chip" />
  // Follows from the quote: $3,600 less 18%, which is $648, leaves $2,952. All of these are fixed
  // strings, so a change to one means changing the others by hand, including those in the tabbed
  // version of this deal.
  const total = <span className="lp-figure">$2,952</span>
  return (
    <SceneFrame
      run={runDealLedger}
      description="A wholesale deal goes from quote to order, invoice and payment"
      title={
        <>
          <LiveDot />
          Riverside Cafés
        </>
      }
      stageClassName="h-[300px] md:h-[322px]"
    >
      <Scene kicker="A buyer asks for a quote">
        <div className={PANEL}>
          <Line
            className="sc-rise"
            label="House Blend · Whole Bean"
            value={<span className="lp-figure">40 cases</span>}
          />
          <p className="sc-rise text-(--lp-ink-3)">Delivery to 3 café locations · repeat monthly</p>
          <div className="sc-rise">
            <div className="sc-chip sc-pop" data-tone="blue">
              Quote requested
            </div>
          </div>
        </div>
      </Scene>
      <Scene kicker="You price it · their tier">
        <div className={PANEL}>
          <Line className="sc-rise" label="List price · 40 cases" value="$3,600" />
          <Line className="sc-rise text-(--lp-green-ink)" label="Tier 2 wholesale · −18%" value="−$648" />
          <Line className="sc-rise border-(--lp-line) border-t pt-3" label="Their price" value={total} />
        </div>
        <div className="sc-button" />
      </Scene>
      <Scene kicker="They accept · it becomes an order" aside={chip}>
        <div className={`${PANEL} sc-pop`}>
          <Line label="Purchase order" value={<span className="lp-mono text-(--lp-blue)">PO #1043</span>} />
          <Line label="House Blend · 40 cases" value={total} />
          <Line label="Buyer" value="Riverside Cafés" />
        </div>
      </Scene>
      <Scene kicker="An invoice goes out on terms" aside={chip}>
        <div className={`${PANEL} sc-rise`}>
          <Line label="Invoice" value={total} />
          <Line label="Net 30" value="No card · no pay-now" />
          <p className="text-(--lp-ink-3)">Due Aug 12 · billed to their credit account</p>
        </div>
      </Scene>
      <Scene kicker="30 days later · it settles" aside={chip}>
        <div className={PANEL}>
          <Line label="Riverside Cafés" value={<b>$2,952 settled</b>} />
          <div className="grid gap-2">
            <span className="lp-caption">AVAILABLE CREDIT</span>
            <Meter from={38} percent={100} colour="var(--lp-green)" />
          </div>
          <p className="text-(--lp-ink-3)">Refreshed as their balance clears — ready for the next order.</p>
        </div>
      </Scene>
    </SceneFrame>
  )
}
