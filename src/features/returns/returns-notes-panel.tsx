/*
 * Explains to staff how returns work, from the conditions for them to the rules on restocking,
 * exchanges and store credit. It is static text laid out as cards in up to two columns, with two
 * parts that depend on the store: the first notice says whether returns automation is on, and a
 * point on wholesale appears where that is enabled. The wording is not derived from the code that
 * handles returns, so a change to those rules has to be carried over here by hand.
 */
import type { ReactNode } from 'react'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { ReturnsOffNotice } from './returns-off-notice'

/**
 * The term is printed in bold above its text and also serves as the React key, so no two points of
 * one list may share a term.
 */
type Point = [term: string, text: string]

/**
 * Kept apart from the other points because it is shown conditionally. Wholesale goods come back by
 * voiding an invoice and not through a return, so a store without wholesale would look for a menu
 * that it does not have.
 */
const WHOLESALE_POINT: Point = [
  'Wholesale',
  'Void the invoice under Wholesale, Invoices: all of its goods go back into the stock. If anything was paid, record the refund first. Then quote, ship and bill anew what the buyer keeps.',
]

/**
 * Renders the points as an ordered list when the sequence matters, as in the workflow, and as an
 * unordered one otherwise. Leaving out `numbered` gives the unordered form.
 */
function Points({ points, numbered }: { points: Point[]; numbered?: boolean }) {
  // A capitalised variable lets JSX treat the chosen tag name as the element to render; in lower
  // case it would be taken for a literal tag called "list".
  const List = numbered ? 'ol' : 'ul'
  return (
    <List className={numbered ? 'list-decimal space-y-2 pl-5' : 'space-y-2'}>
      {points.map(([term, text]) => (
        <li key={term}>
          <strong className="block font-medium text-ink">{term}</strong>
          {text}
        </li>
      ))}
    </List>
  )
}

/**
 * Frames one topic. The panel is laid out in CSS columns, which may cut a block in two at the end
 * of a column; `break-inside-avoid` keeps a card whole. The spacing below is a margin on the card,
 * since the `gap` of a column layout only separates the columns.
 */
function Note({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card title={title} className="mb-4 break-inside-avoid">
      <div className="flex flex-col gap-3 text-ink-soft text-sm">{children}</div>
    </Card>
  )
}

/**
 * Takes the switch from the page, which has already loaded the settings, so the panel makes no
 * request for them. The switch only changes the first notice; the explanations stay readable while
 * automation is off, for a store that is still deciding.
 */
export function ReturnsNotesPanel({ returnsEnabled }: { returnsEnabled: boolean }) {
  // Read once up here, because a hook may not be called inside the conditional spread that uses
  // the result.
  const sellsWholesale = useB2BEnabled()
  // Cards run down the first column and then down the second on large screens, and in a single
  // column below that. Their order in the code is therefore the reading order.
  return (
    <div className="gap-4 lg:columns-2">
      <Note title="Before you start — prerequisites">
        {returnsEnabled ? (
          <Notice tone="success" title="Returns automation is on.">
            Approved returns restock inventory and post accounting automatically, and customers can lodge
            returns from your storefront.
          </Notice>
        ) : (
          <ReturnsOffNotice />
        )}
        <Points
          points={[
            [
              'A chart of accounts',
              'Every store comes with the returns, cash or bank, store-credit, inventory and cost-of-goods accounts. Refunds and restocks post against them automatically.',
            ],
            [
              'An original order',
              'A return is always tied to one source: an online order or an in-store sale.',
            ],
            [
              'Inventory tracking',
              'Track stock on the returned variants, so that restocking can add the units back.',
            ],
          ]}
        />
      </Note>
      <Note title="Where returns come from">
        <Points
          points={[
            [
              'Online',
              'Shoppers lodge them on the page of their order, which their account and every email about the order lead to, once it is paid and shipped. They arrive as "pending", with the reason. Somebody who asks by email or brings the goods can do it there on their phone. Marking the order as refunded instead leaves its stock as it is.',
            ],
            [
              'In-store',
              'Record it with "New in-store return": choose the sale, the items, the reason and the condition.',
            ],
            ...(sellsWholesale ? [WHOLESALE_POINT] : []),
          ]}
        />
      </Note>
      <Note title="The workflow">
        <Points
          numbered
          points={[
            ['Pending', 'A new return waits for review. Nothing has moved yet.'],
            [
              'Approve',
              'Approve the whole return, or item by item. The first approved item moves the return to "approved".',
            ],
            [
              'Process',
              'You are asked first. Only approved items are acted on: sellable ones are restocked, and the refund or store credit is posted. Rejected items are skipped.',
            ],
          ]}
        />
        <p>Approving and processing are separate steps, so money and stock move only when you decide.</p>
      </Note>
      <Note title="What each return type does">
        <Points
          points={[
            [
              'Refund',
              'What the customer paid goes back the way it came, and is posted against cash or bank. Hand over the cash, or send the refund from your payment provider and mark it as sent on the return. A share paid by gift card returns to the card, or to a new one if that can no longer be used.',
            ],
            [
              'Store credit',
              'The customer gets a balance equal to the return amount. It is recorded as a liability instead of cash being paid out.',
            ],
            [
              'Exchange',
              'The customer swaps for a different item. The returned one is restocked, and the replacement is rung up as a separate sale.',
            ],
          ]}
        />
      </Note>
      <Note title="One-click exchange (even-swap only)">
        <p>
          On an approved exchange, choose a replacement of equal value inside the return. A different value is
          blocked: offer store credit or a refund instead.
        </p>
        <p>
          Confirming restocks the returned item, takes the replacement out of stock, creates an in-store sale
          linked to the return and posts the swap. No cash moves. Customers of online returns are emailed.
        </p>
      </Note>
      <Note title="Store credit needs the customer's acceptance">
        <p>
          When no replacement suits, offer store credit. The customer is emailed a link to accept it or to
          request a refund, and the offer waits until they answer or you refund the return.
        </p>
        <p>
          On acceptance the liability is issued (Dr 4004 Returns & Refunds / Cr 2300 Customer Store Credits)
          and tracked in the "Store credit" tab. When the customer wants to spend it, put it on a gift card
          there: the till takes that.
        </p>
      </Note>
      <Note title="Good to know">
        <ul className="list-disc space-y-2 pl-5">
          <li>Only sellable items go back into stock. Damaged, defective and expired ones do not.</li>
          <li>
            A Shopify shop that shares your stock gets restocked items too. Don't add them there by hand.
          </li>
          <li>Photos added to a return are shown on it as evidence.</li>
          <li>Customers are emailed when their online return is received, approved and processed.</li>
        </ul>
      </Note>
    </div>
  )
}
