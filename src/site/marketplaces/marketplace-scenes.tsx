import { Dot, LetterMark, Line, LiveDot, Stat } from '../blocks/mock-ups'
import { playScenes } from '../blocks/play-scenes'
import { Scene, SceneFrame } from '../blocks/scene-frame'
import { SELLER_COLOURS } from './marketplace-content'
import { ProductTile } from './product-tile'

const SELLERS = [
  { name: 'Nori', trade: 'Ceramics studio', item: 'Ceramic mug', price: '$32' },
  { name: 'Atlas', trade: 'Apparel & basics', item: 'Cotton tee', price: '$48' },
  { name: 'Field', trade: 'Lighting & home', item: 'Desk lamp', price: '$60' },
] as const
const TILES = ['Nori · $32', 'Atlas · $48', 'Field · $60', 'Nori · $24', 'Field · $38', 'Atlas · $52']
const SHARES = [
  ['Nori', 'payout', 24],
  ['Atlas', 'payout', 36],
  ['Field', 'payout', 45],
  ['Operator', 'commission', 14],
] as const

const dollars = (value: number) => `$${Math.round(value).toLocaleString('en-US')}`
const percent = (value: number) => (value === 0 ? '0%' : `${value.toFixed(1)}%`)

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
      reveal('.sc-pop', 1100)
    },
  },
  {
    label: 'Checkout',
    duration: 2900,
    enter: ({ relabel }) => relabel('.sc-button', ['Pay once', 'blue'], ['✓ Paid', 'green'], 1300),
  },
  {
    label: 'Splitting',
    duration: 2700,
    enter({ countUp }) {
      for (const [name, , amount] of SHARES) countUp(`.share-${name}`, amount, dollars, 150, 1100)
    },
  },
  {
    label: 'Settled',
    duration: 3200,
    enter({ relabel, countUp }) {
      relabel('.sc-status', ['payout queued', 'grey'], ['✓ Paid', 'green'], 300, 350)
      countUp('.gmv', 48_920, dollars, 300, 1400)
      countUp('.commission', 5870, dollars, 300, 1400)
      countUp('.ctr', 4.8, percent, 300, 1400)
    },
  },
])

export function MarketplaceScenes() {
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
      <Scene
        kicker="Curated homepage"
        aside={<span className="sc-pop lp-tag bg-[#FEF3C7] text-[#92400E]">−15% MARKETPLACE PROMO</span>}
      >
        <div className="grid grid-cols-3 gap-3">
          {TILES.map((caption, index) => (
            <ProductTile
              key={caption}
              caption={caption}
              sponsored={index === 1}
              className={index === 1 ? 'sc-rise -translate-y-1' : 'sc-rise'}
            />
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
          <Line
            label="Subtotal"
            value="$140"
            className="border-(--lp-line) border-t pt-2 text-(--lp-ink-3)"
          />
          <Line label="Marketplace promo · −15%" value="−$21" className="text-(--lp-green-ink)" />
          <Line label={<b>Total</b>} value={<b>$119</b>} />
        </div>
        <div className="sc-button" />
      </Scene>
      <Scene kicker="One payment, split automatically">
        <span className="lp-chip mb-2 self-center">$119 paid · splitting</span>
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
          <Stat label="Atlas CTR" value="0%" className="ctr" />
        </div>
      </Scene>
    </SceneFrame>
  )
}
