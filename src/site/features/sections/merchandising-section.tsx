/*
 * Presents search merchandising and generated artwork. The upper half sets an explanation beside
 * SearchRulesMock, a static picture of a search with three rules at work, drawn from two small
 * constants; the lower half holds two feature cards. No search is run and no rule is applied here.
 */
import clsx from 'clsx'
import { Section } from '../../blocks/section'
import { SectionHead } from '../../kit/section-head'
import { SearchBox } from '../../showcase/search-box'
import { FeatureCard } from '../feature-card'

/**
 * Listed in the order shown, from the pinned product at the top to the buried one at the bottom.
 * The rule is both the tag's text and the row's key. Tags have a fixed width of 68px so that the
 * product names line up; a longer rule name may not fit.
 */
const RESULTS = [
  { rule: 'Pinned', tone: 'lp-tag--blue', product: 'Wool shell' },
  { rule: 'Boosted', tone: 'lp-tag--green', product: 'Trail sock' },
  { rule: 'Buried', tone: 'lp-tag--gray', product: 'Desk lamp' },
]

/**
 * Label to figure, shown in the order written. Figures must stay strings, because a leading "+" is
 * what colors them: "+1.8%" turns green, while "1,240" and "Sun" keep the normal color. Three
 * entries fill the three-column row, and a fourth would wrap.
 */
const RULE_FIGURES = { 'Searches matched': '1,240', 'vs usual rate': '+1.8%', Ends: 'Sun' }

/**
 * Keep the misspelled query: the suggestion beside it corrects "snoboard" to "snowboard", and a
 * card further down the section cites the same slip.
 */
function SearchRulesMock() {
  return (
    <div className="lp-chapter-visual mt-0">
      <div className="show-mock">
        <SearchBox>
          snoboard <span className="ml-auto text-(--lp-blue) text-[12px]">did you mean snowboard</span>
        </SearchBox>
        <div className="show-rules my-2">
          {RESULTS.map(({ rule, tone, product }) => (
            <div key={rule} className="flex items-center gap-3 font-medium">
              <span className={clsx('lp-tag w-[68px] justify-center', tone)}>{rule}</span> {product}
            </div>
          ))}
        </div>
        <div className="show-foot grid grid-cols-3 items-end gap-3">
          {Object.entries(RULE_FIGURES).map(([label, figure]) => (
            <div key={label}>
              <div className="show-muted text-[12px]">{label}</div>
              <div className={clsx('lp-mono font-semibold text-lg', figure.startsWith('+') && 'show-good')}>
                {figure}
              </div>
            </div>
          ))}
        </div>
      </div>
    </div>
  )
}

/**
 * The small print beside the mock-up says that rules aren't applied to searches yet and that the
 * figures aren't available, so keep the two together. Of the cards below, the artwork one passes
 * three items and so gets FeatureCard's three-column layout on large screens.
 */
export function MerchandisingSection() {
  return (
    <Section>
      <SectionHead
        eyebrow="Merchandising & artwork"
        title="Decide what shoppers see first — and what it looks like."
      />
      <div className="show-split mv-reveal">
        <div className="show-stack">
          <div className="lp-chapter-kicker">Decide what search shows first</div>
          <h3 className="lp-h3">Pin it, bury it, or boost it.</h3>
          <p className="lp-body">
            Write rules that put a product first for a given search, push one down or lift a whole group, for
            a set period if you like.
          </p>
          <p className="lp-small">
            You can prepare rules today. Applying them to searches, and the figures shown here, are not
            available yet.
          </p>
        </div>
        <SearchRulesMock />
      </div>
      <div className="mv-reveal mt-14 grid gap-4 md:grid-cols-[1fr_1.2fr]">
        <FeatureCard
          eyebrow="Nothing to curate"
          title="A misspelling still finds the product."
          text="Search reads your own catalog, so there is no list of keywords to maintain. When nothing matches, it allows for a slip such as “snoboard”."
        />
        <FeatureCard
          eyebrow="Artwork, generated"
          title="Product imagery without a photo shoot."
          text="Everything is yours to review before it saves."
          items={{
            'Lifestyle images & short video': 'Show a product in a scene, from the photo you have.',
            'Clean, consistent backgrounds': 'Give the whole catalog one look.',
            'Promotion banners': 'Artwork to go with each offer.',
          }}
        />
      </div>
    </Section>
  )
}
