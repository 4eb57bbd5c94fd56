/*
 * Holds what the legal pages share: the operator's name, a link to the status page and a
 * two-column table.
 */
import { COMPANY_LEGAL_NAME, STATUS_PAGE_URL } from '@/foundation/deployment/platform-addresses'
import { InlineLink } from '../blocks/inline-link'

/**
 * `||` lets an empty name fall back too; the phrase is worded to fit inside a sentence.
 */
export const COMPANY = COMPANY_LEGAL_NAME || 'the operator of this site'

export function StatusPageLink() {
  // The base lets a relative address resolve to a host. Callers test `STATUS_PAGE_URL` first,
  // because an empty one would resolve to the current page.
  return <InlineLink to={STATUS_PAGE_URL}>{new URL(STATUS_PAGE_URL, location.href).host}</InlineLink>
}

/**
 * Labels in `head` and first cells in `rows` serve as React keys, so each has to be unique within
 * its table.
 */
export function LegalTable({ head, rows }: { head: string[]; rows: [string, string][] }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to reach a box that scrolls.
    <div tabIndex={0} className="overflow-x-auto rounded-xl border border-(--lp-line) bg-white">
      <table className="w-full min-w-[420px] text-left text-[15px] [&_:is(th,td)]:px-4 [&_:is(th,td)]:py-3">
        <thead>
          <tr>
            {head.map((label) => (
              <th key={label} scope="col" className="lp-caption">
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([first, second]) => (
            <tr key={first} className="border-(--lp-line) border-t">
              <th scope="row" className="align-top font-semibold text-(--lp-ink)">
                {first}
              </th>
              <td>{second}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
