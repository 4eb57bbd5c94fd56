/*
 * Plays a five-part story in which three sellers join, share a catalog, are bought from in one
 * cart, and are paid. The markup for the scenes is rendered by MarketplaceScenes, while the script
 * given to playScenes animates it through CSS class selectors. The two halves meet only in those
 * class names and in their order, so a scene added, moved or renamed in one has to be changed in
 * the other.
 */
import { Dot, LetterMark, Line, LiveDot, Stat } from '../blocks/mock-ups'
import { playScenes } from '../blocks/play-scenes'
import { Scene, SceneFrame } from '../blocks/scene-frame'
import { SELLER_COLOURS } from './marketplace-content'
import { ProductTile } from './product-tile'

/**
 * The names are literal types through as const, which lets them index SELLER_COLOURS without a
 * cast. The prices add up to 32 + 48 + 60 = 140, the total written out in the checkout and
 * splitting scenes.
 */
const SELLERS = [
  { name: 'Nori', trade: 'Ceramics studio', item: 'Ceramic mug', price: '$32' },
  { name: 'Atlas', trade: 'Apparel & basics', item: 'Cotton tee', price: '$48' },
  { name: 'Field', trade: 'Lighting & home', item: 'Desk lamp', price: '$60' },
] as const
/**
 * Captions double as React keys, so no two may be equal.
 */
const TILES = ['Nori · $32', 'Atlas · $48', 'Field · $60', 'Nori · $24', 'Field · $38', 'Atlas · $52']
/**
 * The amounts must add up to the $140 cart: 28 + 42 + 53 + 17 = 140. They match a 12% commission
 * rounded to whole dollars, for example 32 less 3.84 is 28.16, shown as 28.
 */
const SHARES = [
  ['Nori', 'share', 28],
  ['Atlas', 'share', 42],
  ['Field', 'share', 53],
  ['Operator', 'commission', 17],
] as const

/**
 * Rounds first, so a fractional value shows no cents: 27.6 becomes $28, and 48920 becomes $48,920.
 */
const dollars = (value: number) => `$${Math.round(value).toLocaleString('en-US')}`

/**
 * Built once when the module loads, so SceneFrame receives the same run function on every render.
 */
const runMarketplaceScenes = playScenes([
  {
    label: 'Onboarding',
    duration: 2700,
    enter({ reveal, relabel }) {
      reveal('.sc-rise', 120, 250)
      relabel('.sc-chip', ['Pending', 'grey'], ['Approved', 'green'], 720, 250)
    },
  },
  {
    label: 'Merchandising',
    duration: 2700,
    enter({ reveal }) {
      reveal('.sc-rise', 120, 110)
    },
  },
  {
    label: 'Checkout',
    duration: 2900,
    // The button is an empty div in the markup; its wording comes from these two labels.
    enter: ({ relabel }) => relabel('.sc-button', ['Pay once', 'blue'], ['✓ Paid', 'green'], 1300),
  },
  {
    label: 'Splitting',
    duration: 2700,
    // The selector is built from the seller's name and has to match the share- class set on each
    // Stat below, so a name used here must also work as part of a class name, without spaces.
    enter({ countUp }) {
      for (const [name, , amount] of SHARES) countUp(`.share-${name}`, amount, dollars, 150, 1100)
    },
  },
  {
    label: 'Settled',
    duration: 3200,
    // The commission is 12% of the GMV, 48,920 × 0.12 = 5870.4, cut to 5870. Orders are formatted
    // with String because they are a count, not money.
    enter({ relabel, countUp }) {
      relabel('.sc-status', ['payout due', 'grey'], ['✓ Paid', 'green'], 300, 350)
      countUp('.gmv', 48_920, dollars, 300, 1400)
      countUp('.commission', 5870, dollars, 300, 1400)
      countUp('.orders', 612, String, 300, 1400)
    },
  },
])

export function MarketplaceScenes() {
  // Scenes stand in the same order as the entries of the script. Chips and statuses start empty
  // and figures start at zero because the script supplies their text and final values; changing a
  // final figure here alone would not change what the count ends on.
  return (
    <SceneFrame
      run={runMarketplaceScenes}
      description="Three sellers join a marketplace, and one payment is split among them"
      title={
        <>
          <LiveDot />
          Your Marketplace
        </>
      }
      stageClassName="h-[330px] md:h-[322px]"
    >
      <Scene kicker="Sellers join · approved on review">
        {SELLERS.map(({ name, trade }) => (
          <Line
            key={name}
            boxed
            className="sc-rise"
            icon={<LetterMark letter={name.charAt(0)} colour={SELLER_COLOURS[name]} />}
            label={name}
            note={trade}
            value={<span className="sc-chip" />}
          />
        ))}
      </Scene>
      <Scene kicker="One catalog">
        <div className="grid grid-cols-3 gap-3">
          {TILES.map((caption) => (
            <ProductTile key={caption} caption={caption} className="sc-rise" />
          ))}
        </div>
      </Scene>
      <Scene kicker="One cart · 3 sellers">
        <div className="lp-tile grid gap-1.5">
          {SELLERS.map(({ name, item, price }) => (
            <Line
              key={name}
              icon={<Dot colour={SELLER_COLOURS[name]} />}
              label={`${name} · ${item}`}
              value={price}
            />
          ))}
          <Line label={<b>Total</b>} value={<b>$140</b>} className="border-(--lp-line) border-t pt-2" />
        </div>
        <div className="sc-button" />
      </Scene>
      <Scene kicker="One payment, every share worked out">
        <span className="lp-chip mb-2 self-center">$140 paid · splitting</span>
        <div className="grid grid-cols-2 gap-2.5">
          {SHARES.map(([name, kind]) => (
            <Stat
              key={name}
              className={`share-${name}`}
              value="$0"
              label={
                <>
                  <Dot colour={SELLER_COLOURS[name]} />
                  <b>{name}</b>
                  <span className="ml-auto text-[10px]">{kind}</span>
                </>
              }
            />
          ))}
        </div>
      </Scene>
      <Scene kicker="Settled & measured">
        {SELLERS.map(({ name }) => (
          <Line
            key={name}
            boxed
            icon={<Dot colour={SELLER_COLOURS[name]} />}
            label={name}
            value={<span className="sc-status" />}
          />
        ))}
        <div className="grid grid-cols-3 gap-2.5">
          <Stat label="GMV" value="$0" className="gmv" />
          <Stat label="Commission" value="$0" className="commission" />
          <Stat label="Orders" value="0" className="orders" />
        </div>
      </Scene>
    </SceneFrame>
  )
}
