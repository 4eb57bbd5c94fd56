/*
 * Renders a table that sets two categories of marketplace software against Merovant. The rows come
 * from MARKETPLACE_COMPARISON_ROWS, and each of their three booleans passes through Mark to become
 * a tick or a dash.
 */
import clsx from 'clsx'
import { Dash } from '../blocks/mock-ups'
import { Section, SectionNote } from '../blocks/section'
import { CheckIcon } from '../kit/check-icon'
import { SectionHead } from '../kit/section-head'
import { MARKETPLACE_COMPARISON_ROWS } from './marketplace-content'

/**
 * The hidden Yes or No gives screen readers the answer that sighted readers take from the icon.
 * The ours flag affects only the look: it tints the cell and sets the tick's colour, and without
 * it the colour is left to CheckIcon.
 */
function Mark({ has, ours }: { has: boolean; ours?: boolean }) {
  return (
    <td className={clsx(ours && 'bg-(--lp-blue-wash)')}>
      {has ? <CheckIcon size={16} color={ours ? '#2563EB' : undefined} /> : <Dash />}
      <span className="sr-only">{has ? 'Yes' : 'No'}</span>
    </td>
  )
}

export function MarketplaceComparison() {
  // Rows are read by position, so the header cells must keep the order of the values in each
  // tuple. In the last cell the row's own boolean decides between tick and dash, while the bare
  // ours prop tints the cell either way, continuing the wash of its column header. Labels serve as
  // React keys and must stay unique.
  return (
    <Section tone="band">
      <SectionHead
        center
        eyebrow="Why Merovant"
        title="The whole marketplace, in one platform."
        lead="Marketplace software needs a commerce engine beside it. Commerce engines are built for a single store. Merovant is both."
      />
      <div className="lp-card mv-reveal mx-auto max-w-[1000px] overflow-hidden p-0">
        <table className="w-full text-center text-[13px] md:text-[15px] [&_th]:px-1.5 [&_th]:py-4 md:[&_th]:px-6">
          <thead className="text-(--lp-ink-3) text-[10.5px] md:text-[13px]">
            <tr className="*:font-medium">
              <th scope="col" className="pl-3! text-left md:pl-6!">
                What it takes to run a marketplace
              </th>
              <th scope="col">Marketplace-only platforms</th>
              <th scope="col">Single-merchant engines</th>
              <th scope="col" className="bg-(--lp-blue-wash) text-(--lp-blue-deep)">
                Merovant
              </th>
            </tr>
          </thead>
          <tbody>
            {MARKETPLACE_COMPARISON_ROWS.map(([label, marketplaceOnly, singleMerchant, ours]) => (
              <tr key={label} className="border-(--lp-line) border-t">
                <th scope="row" className="w-1/2 pl-3! text-left font-medium md:pl-6!">
                  {label}
                </th>
                <Mark has={marketplaceOnly} />
                <Mark has={singleMerchant} />
                <Mark has={ours} ours />
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <SectionNote>The columns describe categories of software, not specific products.</SectionNote>
    </Section>
  )
}
