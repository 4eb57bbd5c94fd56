/*
 * Renders the integration guide for developers, from the redirect to the consent page through the
 * token exchange and API calls to disconnecting. The page has no state and makes no requests. Its
 * prose is written here, while the API addresses, the scopes and the product limit come from the
 * Connect protocol module and the code samples from `EXAMPLES`. `Section`, `Example` and
 * `ReferenceTable` give these parts a common look.
 */
import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { DOCS_URL } from '@/foundation/deployment/platform-addresses'
import {
  API_ADDRESSES,
  CONNECT_SCOPE_KEY_TYPES,
  describeGrant,
  MOST_PUSHED_PRODUCTS,
} from '@/services/connect/protocol'
import { buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { EXAMPLES } from './examples'

/**
 * One shape serves header rows and body rows, so a table has exactly three columns. The position
 * matters, not the label: the middle value is the one that moves under the name on narrow screens,
 * and the first must be unique within its table because it becomes the React key.
 */
type Row = [name: string, kind: string, description: string]

/**
 * Text for the reader only; nothing validates against it. The consent page reads the same five
 * names from its address, so a renamed parameter has to change in both places. It treats
 * `environment` apart from the other four: when the parameter is absent, the page takes the value
 * from the server's answer, so the default named here isn't set in the browser.
 */
const PARAMETERS: Row[] = [
  ['client_id', 'Yes', "Your application's slug, assigned on approval"],
  ['redirect_uri', 'Yes', 'Must match one of your registered redirect URIs exactly'],
  ['scope', 'Yes', 'The scopes you need, separated by spaces'],
  ['state', 'Yes', 'A random value, returned unchanged. Check it to defeat cross-site request forgery'],
  ['environment', 'No', 'production or sandbox (the default). Shown plainly to the merchant'],
]

/**
 * Styles every `code` element below it, however deep, through the `[&_code]` classes. Prose and
 * table cells can therefore use a bare `code` tag, and one placed outside a section would miss the
 * font, size and colour.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card title={title}>
      <div className="flex flex-col gap-3 text-ink-soft text-sm leading-6 [&_code]:font-mono [&_code]:text-ink [&_code]:text-xs">
        {children}
      </div>
    </Card>
  )
}

/**
 * Takes a single string, so JSX children such as nested tags don't type-check. React prints the
 * string as text, which means that braces, quotes and angle brackets in a sample appear as they
 * are written and need no escaping.
 */
function Example({ children }: { children: string }) {
  // `pre` with `whitespace-pre-wrap` keeps the sample's own line breaks and still wraps long
  // lines. `break-all` lets a long address or key break in the middle, where it would otherwise
  // push the page wider on a phone.
  return (
    <pre className="whitespace-pre-wrap rounded-lg bg-ink p-4 font-mono text-surface text-xs leading-5 break-all">
      {children}
    </pre>
  )
}

/**
 * On narrow screens the middle column disappears and its value is repeated in small print under
 * the name, together with its heading: the row for `client_id` then reads "Required: Yes". Three
 * places work together for this: the heading, the cell and the small line. Hiding one without the
 * others would show the value twice, lose it or shift the headings against the cells.
 */
function ReferenceTable({ headers, rows }: { headers: Row; rows: Row[] }) {
  // Columns count from 0, so `column === 1` is the middle one. Headings serve as keys too and have
  // to differ within a table. Rows for API addresses are named by method and path together, which
  // keeps two methods on the same path apart.
  return (
    <Table>
      <thead>
        <tr>
          {headers.map((header, column) => (
            <TableHeading key={header} className={cn(column === 1 && 'max-sm:hidden')}>
              {header}
            </TableHeading>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(([name, kind, description]) => (
          <tr key={name}>
            <TableCell>
              <code>{name}</code>
              <p className="text-ink-faint text-xs sm:hidden">{`${headers[1]}: ${kind}`}</p>
            </TableCell>
            <TableCell className="whitespace-nowrap max-sm:hidden">{kind}</TableCell>
            <TableCell className="sm:min-w-56">{description}</TableCell>
          </tr>
        ))}
      </tbody>
    </Table>
  )
}

/**
 * Much of the prose describes what other code does, and nothing ties the two together, so a change
 * there needs a change here. `error=access_denied`, for example, is what the consent page's `deny`
 * puts on the redirect address, and the remark that `scopes` may hold less than was asked for
 * follows from the checkboxes on the consent card. Only the tables and figures built from protocol
 * constants follow by themselves.
 */
export default function DeveloperDocsPage() {
  // The product limit is formatted with a fixed `en-US` locale, so every reader sees the same
  // grouping, such as 1,000, to match the English text. The sample calls use their own text as key
  // and so must differ from one another. The JSON error body is written as a quoted string because
  // bare braces would be read as JSX expressions. Without a `DOCS_URL`, the link to the full
  // reference is left out instead of leading nowhere.
  return (
    <div className="mx-auto flex max-w-3xl flex-col gap-4">
      <PageHeader
        title="Developer Documentation"
        description="How to integrate Login with MV into your product."
      />
      <Section title="How Login with MV works">
        <ol className="list-decimal space-y-1 pl-5">
          <li>Your app sends the merchant to the Merovant consent page.</li>
          <li>The merchant signs in if needed and approves the permissions you request.</li>
          <li>
            Merovant sends the browser back to your <code>redirect_uri</code> with a short-lived{' '}
            <code>code</code>.
          </li>
          <li>
            Your server, never your browser code, exchanges the code for permanent API keys with its{' '}
            <code>client_secret</code>.
          </li>
          <li>
            You call the Merovant API for the merchant with the header <code>Authorization: Bearer KEY</code>.
          </li>
        </ol>
        <p className="text-xs">
          Keys are permanent until the merchant disconnects your app or you revoke them. There are no access
          tokens and no refresh cycles.
        </p>
      </Section>
      <Section title="Step 1 — Redirect the merchant">
        <p>
          Send the merchant's browser to the consent page, and keep the <code>state</code> you chose.
        </p>
        <Example>{EXAMPLES.consentLink}</Example>
        <p>
          An agency's merchants know another address. Begin the link with it, and they sign in on their
          agency's page instead of ours.
        </p>
        <ReferenceTable headers={['Param', 'Required', 'Description']} rows={PARAMETERS} />
      </Section>
      <Section title="Step 2 — Exchange the code for API keys">
        <p>
          Your redirect URI receives <code>code</code> and <code>state</code>, or{' '}
          <code>error=access_denied</code> if the merchant declined. Check <code>state</code>, then call from
          your server. A code works once, within ten minutes.
        </p>
        <Example>{EXAMPLES.exchange}</Example>
        <p className="font-medium text-ink">Response:</p>
        <Example>{EXAMPLES.connection}</Example>
        <p>
          <code>scopes</code> is what the merchant granted, which may be less than you asked for. The keys of
          an agency's merchants begin with the agency's own word. A refusal has a 4xx status and the body{' '}
          <code>{'{"error": {"code", "message"}}'}</code>.
        </p>
        <p>
          If your app has a webhook URL, the response also carries <code>webhook_signing_secret</code>.
          Production connections then receive the order, catalog and store events that their scopes cover,
          signed with <code>X-Brellix-Signature: t=TIMESTAMP,v1=HEX</code>: the HMAC-SHA256 of the timestamp,
          a dot and the body, under that secret.
        </p>
        <p>
          The body has <code>id</code>, <code>type</code> (<code>order.paid</code>,{' '}
          <code>product.updated</code> and so on), <code>store_id</code>, <code>environment</code>,{' '}
          <code>created_at</code> and the record as <code>data</code>: an order's statuses, total and
          customer, but not its items. Answer with a 2xx status: otherwise it is sent again for about a week.
          An event can arrive twice, with the same <code>id</code>. Imports, your own among them, send none.
          Orders are those placed online, so sales at the till send none either, and where only the stock
          changes you are told when it runs low or out.
        </p>
        <p>
          <code>order.created</code> comes once an order is paid, or once the store takes it up unpaid, such
          as for payment on delivery: of payments that were only begun you hear nothing. Events can arrive out
          of order, so let none replace what a later <code>created_at</code> brought.
        </p>
        <p>
          An address that has accepted nothing for a week gets no more events, and we mail you. They are kept
          for 30 days, and follow once the merchant switches it on again under Settings, Webhooks, or yours
          changes. Ask us to change it: your present merchants follow. Those who connected before you had one
          need to connect again.
        </p>
        <p>
          Connecting again makes new keys and leaves the earlier ones as they are. Revoke those that you no
          longer use: until then each event comes once for every connection, signed with the secret of each.
          After an outage of yours, wait until what you missed has arrived, up to an hour later: what a
          revoked connection still waits for is lost.
        </p>
        <Notice tone="warning" title="Store the sk securely server-side.">
          The secret key is never shown again. The publishable key (pk) is safe to use in the browser.
        </Notice>
      </Section>
      <Section title="Step 3 — Call the API">
        <p>This is what takes your keys today. A sandbox key only checks the products and keeps none.</p>
        <ReferenceTable
          headers={['Address', 'Scope', 'What it does']}
          rows={API_ADDRESSES.map(({ method, path, scope, does }) => [`${method} ${path}`, scope, does])}
        />
        {EXAMPLES.calls.map((call) => (
          <Example key={call}>{call}</Example>
        ))}
        <p>
          Send up to {MOST_PUSHED_PRODUCTS.toLocaleString('en-US')} products at a time. A new one needs a{' '}
          <code>name</code> and a <code>price</code> in the store's currency: without it, it costs 0. You can
          add <code>description</code>, <code>category</code>, <code>brand</code>, <code>image</code>,{' '}
          <code>barcode</code>, <code>cost_price</code> and <code>stock</code>, the count from now on, rounded
          to whole pieces. Products with the same <code>parent</code> are sizes of one, told apart by{' '}
          <code>variant_name</code>. What you leave out of an update stays as it is, and merchants publish new
          products online themselves.
        </p>
        <p>
          A <code>stock</code> replaces the store's count, whatever was sold since yours: send it only for
          goods that were counted anew, without those that wait on the shelf for online orders. Send it with
          the <code>sku</code> alone: if the merchant has given up that SKU meanwhile, as when a product is
          divided into sizes, the row is refused, while one with a name would add the product a second time.
        </p>
        <p>
          The response counts what was created and updated, and names under <code>errors</code> each row that
          was refused and why. If none could be used, the status is 422. A 403 with the code{' '}
          <code>store_unavailable</code> means that the store is closed for now: keep its keys, and send again
          later. After a 429, wait for the seconds that <code>Retry-After</code> names.
        </p>
      </Section>
      <Section title="Step 4 — Disconnecting a merchant">
        <p>
          Merchants can disconnect your app at any time from their store's Integrations panel. The keys stop
          working at once, with the status 401, and you have nothing to do.
        </p>
        <p>
          If we switch your app off, we mail you. Until it is on again, the keys of all your merchants are
          refused in the same way: keep them, or everybody has to connect again. A new client secret changes
          no keys. Only the exchange in step 2 and the call below take it.
        </p>
        <Notice title="Optional:">
          To end a connection from your side, for instance when a merchant cancels with you, revoke it with
          the ids from the token exchange.
        </Notice>
        <Example>{EXAMPLES.revoke}</Example>
      </Section>
      <Section title="Available scopes">
        <ReferenceTable
          headers={['Scope', 'Key type', 'What it grants']}
          rows={CONNECT_SCOPE_KEY_TYPES.map(({ scope, keyType, grants }) => [
            scope,
            keyType,
            describeGrant(scope, grants),
          ])}
        />
        <p className="text-xs">
          Every other scope takes the secret key, and no address serves it yet. You can ask for one now, so
          that merchants need not approve again later.
        </p>
      </Section>
      {DOCS_URL && (
        <a
          href={DOCS_URL}
          target="_blank"
          rel="noreferrer"
          className={`${buttonStyles({ variant: 'ghost' })} self-center`}
        >
          Full API reference <ExternalLink aria-hidden="true" />
        </a>
      )}
    </div>
  )
}
