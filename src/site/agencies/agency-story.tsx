/*
 * Plays a short looping-style story of one client joining an agency, from sign-up to a view of
 * several clients. A script built once describes the timing and effects of each scene, and the
 * component supplies the matching markup inside a SceneFrame that receives the script as its run
 * prop. The two halves meet only through class names such as sc-rise, sc-pop, sc-chip and
 * sc-button, so renaming one in the markup silently disconnects its effect. Scripts and Scene
 * children are both listed in the same order and have to stay in step.
 */
import { Dot, LetterMark, Line, Meter, WindowBar } from '../blocks/mock-ups'
import { playScenes } from '../blocks/play-scenes'
import { Scene, SceneFrame } from '../blocks/scene-frame'
import { CheckIcon } from '../kit/check-icon'
import { SAMPLE_HOSTS } from './agency-content'

/**
 * Built at module level so that SceneFrame gets the same run value on every render instead of a
 * fresh one. The five entries match the five Scene children one for one; add, remove or move them
 * in pairs. The durations add up to 14100 for one pass. A third argument to reveal appears where a
 * selector is meant for several elements, such as the three rows of a plan, and is left out where
 * there is a single target.
 */
const runAgencyStory = playScenes([
  {
    label: 'New client',
    duration: 2700,
    // The chip sits inside the last sc-rise row instead of carrying both classes itself, so the
    // row's effect and the chip's later pop act on separate elements.
    enter({ reveal }) {
      reveal('.sc-rise', 140, 200)
      reveal('.sc-pop', 760)
    },
  },
  {
    label: 'Store ready',
    duration: 2800,
    // The chip in this scene's aside is an empty span, so both its wording and its colour come
    // from this relabel call: first the waiting pair, then the finished pair. The change at 1000
    // falls well inside the 2800 given to the scene, leaving time to read the result.
    enter({ reveal, relabel }) {
      reveal('.sc-pop', 220)
      relabel('.sc-chip', ['Spinning up…', 'grey'], ['Store ready', 'green'], 1000)
    },
  },
  {
    label: 'Plan set',
    duration: 2900,
    // The sc-button element is likewise empty in the markup and gets its text here. It is a plain
    // div, a picture of a button with nothing to click.
    enter({ reveal, relabel }) {
      reveal('.sc-rise', 140, 160)
      relabel('.sc-button', ['Set plan', 'blue'], ['✓ Plan set', 'green'], 1150)
    },
  },
  {
    label: 'Selling',
    duration: 2700,
    // Here sc-rise is on the whole tile, so there is one element to reveal and the order rows
    // appear together.
    enter({ reveal, relabel }) {
      reveal('.sc-rise', 220)
      relabel('.sc-chip', ['Live…', 'grey'], ['First sale', 'green'], 1000)
    },
  },
  { label: 'All live', duration: 3000, enter: ({ reveal }) => reveal('.sc-fill', 300, 180) },
])

/**
 * Name, sales and meter percentage. The percentages are set by hand relative to the top seller:
 * 8,930 / 12,400 is 72 percent and 5,700 / 12,400 is about 46. Change a sales figure and its
 * percentage has to be worked out again; change the number of rows and the scene's chip, which
 * says 3 clients, must follow.
 */
const CLIENTS = [
  ['Harbor Coffee', '$12,400', 100],
  ['Rivertown Books', '$8,930', 72],
  ['Bloom & Co.', '$5,700', 46],
] as const
/**
 * Shared tile classes. Scenes that animate the tile as one piece append sc-pop or sc-rise to this
 * string; the others leave it bare and animate the rows or meters inside.
 */
const PANEL = 'lp-tile grid gap-4 p-5'

export function AgencyStory() {
  const chip = <span className="sc-chip" />
  return (
    <SceneFrame
      run={runAgencyStory}
      description="A client joins an agency’s platform, gets a store and starts selling"
      className="sc-frame--agency"
      stageClassName="h-[300px] md:h-[318px]"
      bar={
        <WindowBar>
          <Dot colour="var(--lp-green)" />
          {SAMPLE_HOSTS.app}
        </WindowBar>
      }
      title={
        <>
          <LetterMark letter="N" />
          Northwind Studio
        </>
      }
    >
      <Scene kicker="A client joins your platform">
        <div className={PANEL}>
          <Line
            className="sc-rise"
            label={<span className="lp-figure">Harbor Coffee</span>}
            value={<span className="lp-mono text-xs">signing up</span>}
          />
          <p className="sc-rise text-(--lp-ink-3)">On your branded platform · your logo · your domain</p>
          <div className="sc-rise">
            <div className="sc-chip sc-pop" data-tone="blue">
              New client
            </div>
          </div>
        </div>
      </Scene>
      <Scene kicker="A store spins up · your brand" aside={chip}>
        <div className={`${PANEL} sc-pop`}>
          <Line
            label="Harbor Coffee"
            note={<span className="lp-mono text-(--lp-blue)">{SAMPLE_HOSTS.store}</span>}
          />
          <div className="flex flex-wrap gap-2">
            {['Storefront', 'Checkout', 'Catalog', 'Orders'].map((name) => (
              <span key={name} className="lp-tag lp-tag--green">
                <CheckIcon size={11} color="#0E9E6E" />
                {name}
              </span>
            ))}
          </div>
          <p className="text-(--lp-ink-3)">Nothing for you to build — it’s ready to sell.</p>
        </div>
      </Scene>
      <Scene kicker="You set their plan · your price">
        <div className={PANEL}>
          <Line className="sc-rise" label="You pay MV · wholesale" value="Your agreed rate" />
          <Line className="sc-rise" label={<b>Harbor pays you</b>} value={<b>Your price</b>} />
          <Line
            className="sc-rise border-(--lp-line) border-t pt-3 text-(--lp-green-ink)"
            label="Your margin"
            value="The difference"
          />
        </div>
        <div className="sc-button" />
      </Scene>
      <Scene kicker="Your client starts selling" aside={chip}>
        <div className={`${PANEL} sc-rise`}>
          <Line label="Order #2048" value={<span className="lp-figure">$42.00</span>} />
          <Line label="House Blend · 2 bags" note={SAMPLE_HOSTS.store} />
          <p className="text-(--lp-ink-3)">It just works — checkout, payment, and the books, handled.</p>
        </div>
      </Scene>
      <Scene
        kicker="One view · every client"
        aside={
          <span className="sc-chip" data-tone="blue">
            3 clients · all live
          </span>
        }
      >
        <div className={PANEL}>
          {CLIENTS.map(([name, sales, percent]) => (
            <div key={name} className="grid gap-2">
              <Line label={name} value={sales} />
              <Meter from={0} percent={percent} />
            </div>
          ))}
        </div>
      </Scene>
    </SceneFrame>
  )
}
