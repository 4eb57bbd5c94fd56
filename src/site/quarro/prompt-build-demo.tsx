/*
 * Shows a mock storefront for a coffee roaster that appears to be built from a typed prompt. The
 * component renders the full markup, and startPromptBuildDemo, attached through useDemo, is the
 * script that runs on it. The qr- class names tie the markup to the stylesheet and the demo, so
 * they should not be renamed in one place only. A second ref serves the button that scrolls down
 * to the preview.
 */
import { ShoppingCart } from 'lucide-react'
import { useRef } from 'react'
import { WindowBar } from '../blocks/mock-ups'
import { scrollRefIntoView } from '../blocks/scroll-to'
import { CheckIcon } from '../kit/check-icon'
import { LandingButton } from '../kit/landing-button'
import { RiseIn } from '../kit/rise-in'
import { useDemo } from '../kit/use-demo'
import './quarro.css'
import { startPromptBuildDemo } from './start-prompt-build-demo'
import { TryQuarroButton } from './try-quarro-button'

/**
 * Each row holds the kind, name, price and two gradient colours. The colours are one
 * comma-separated string because they are placed straight into a CSS gradient: the first row
 * yields linear-gradient(150deg, #6F4E37, #4A3424). Names serve as React keys and must be unique.
 */
const QUARRO_DEMO_PRODUCTS = [
  ['Single origin', 'Ethiopia Guji', '$19', '#6F4E37, #4A3424'],
  ['House blend', 'Ember Dark', '$17', '#8A6A4A, #5E4631'],
  ['Decaf', 'Cedar Swiss', '$18', '#A78256, #73583B'],
  ['Espresso', 'Midnight Crema', '$21', '#9C6B3F, #6A4527'],
]

export function PromptBuildDemo() {
  // The ref goes on the outer element, so that the prompt line and the preview both lie inside it.
  const root = useDemo<HTMLDivElement>(startPromptBuildDemo)
  // Separate from root because it marks only the storefront. The click handler passes the ref
  // object itself, which is filled by the time anyone can click.
  const preview = useRef<HTMLDivElement>(null)
  // The prompt and status spans are empty in this markup. On narrow screens the prompt box has a
  // minimum height, so it does not collapse while it has no text, and aria-live is off so that
  // changes to the prompt are not announced. The preview has the role of an image with one label,
  // so its imitation menu and buttons are not offered as real controls. Four products fill one row
  // from the md width up and two rows below it, while the other parts span the full width. The
  // larger delay on the second RiseIn brings the frame in after the prompt.
  return (
    <div ref={root} className="mx-auto mt-9 max-w-4xl">
      <RiseIn soft delay={440} className="mx-auto grid justify-items-center gap-2">
        <div className="lp-card flex w-full flex-col gap-2 p-2 md:flex-row md:items-center">
          <p aria-live="off" className="lp-mono min-h-21 flex-1 px-3 py-2.5 text-sm md:min-h-0">
            <span className="text-(--lp-ink-3)">prompt › </span>
            <span className="qr-prompt" />
            <span className="lp-caret w-[7px]" />
          </p>
          <TryQuarroButton />
        </div>
        <LandingButton variant="ghost" onClick={() => scrollRefIntoView(preview)}>
          See an example
        </LandingButton>
      </RiseIn>
      <RiseIn soft delay={560} className="lp-frame mt-5">
        <WindowBar>quarro · building</WindowBar>
        <div
          ref={preview}
          role="img"
          aria-label="A storefront for a coffee roaster, assembled from the prompt"
          className="relative grid grid-cols-2 gap-4 bg-[#FBF7F1] p-4 text-[#2E2016] text-sm md:grid-cols-4 md:p-7"
        >
          <div className="qr-part col-span-full flex items-center gap-4">
            <span className="lp-serif mr-auto text-2xl">Cedar & Ember</span>
            <span>Shop</span>
            <span>Brew guides</span>
            <ShoppingCart size={16} />
          </div>
          <div className="qr-part col-span-full grid justify-items-start gap-3 rounded-2xl bg-[radial-gradient(circle_at_88%_20%,#B4773F,#4A3424_55%,#2E2016)] p-6 text-white md:p-10">
            <span className="lp-caption text-[#EBCFA8]">SMALL-BATCH · ROASTED WEEKLY</span>
            <span className="lp-serif text-4xl md:text-5xl">Coffee worth slowing down for.</span>
            <span className="mt-2 rounded-full bg-[#FBF7F1] px-4 py-2 font-semibold text-[#2E2016]">
              Shop the roast →
            </span>
          </div>
          <div className="qr-part col-span-full flex items-baseline justify-between gap-2">
            <b>This week's roasts</b>
            <span className="lp-mono text-[11px]">pulled from your catalog</span>
          </div>
          {QUARRO_DEMO_PRODUCTS.map(([kind, name, price, colours]) => (
            <div key={name} className="qr-part">
              <div
                className="lp-caption flex h-28 items-end rounded-xl p-3 text-white"
                style={{ background: `linear-gradient(150deg, ${colours})` }}
              >
                {kind}
              </div>
              <div className="mt-2 flex justify-between gap-2">
                <span className="font-medium">{name}</span>
                {price}
              </div>
            </div>
          ))}
          <div className="qr-part col-span-full flex flex-wrap items-center gap-2 rounded-xl bg-(--lp-dark) px-4 py-3 text-white">
            <CheckIcon size={15} />
            <span className="mr-auto font-medium">Wired to your store</span>
            <span className="flex gap-2">
              {['Catalog', 'Checkout', 'Payments'].map((name) => (
                <span key={name} className="lp-tag bg-white/10">
                  {name}
                </span>
              ))}
            </span>
          </div>
          <div className="qr-veil">
            <span className="lp-chip shadow-lg">
              <span className="qr-spinner" />
              <span className="qr-status" />
            </span>
          </div>
        </div>
      </RiseIn>
    </div>
  )
}
