/*
 * Presents shopping figures in three parts: today's metrics, the products found most in carts and
 * wishlists, and conversion over 14 days. The first two draw on a summary the parent has already
 * loaded, so they appear at once. Conversion runs its own query and has its own loading and error
 * state, which keeps a failure there from hiding the rest. The figures arrive computed; the code
 * here formats and labels them.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { formatDayOfMonth } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { Chart } from '@/ui/chart'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { conversionQuery, type ShoppingCartsService } from './shopping-carts-service'

/**
 * Derived from what the service returns, so renaming a field there shows up as a type error in
 * this tab instead of an empty card.
 */
type ShoppingSummary = Awaited<ReturnType<typeof ShoppingCartsService.getAnalytics>>

/**
 * Gives the blocks of the tab the same heading and spacing. The note takes markup as well as text,
 * and its paragraph is left out when there is none, so no empty gap remains under the title.
 */
function Section({ title, note, children }: { title: string; note?: ReactNode; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3">
      <div>
        <h2 className="font-semibold">{title}</h2>
        {note && <p className="max-w-3xl text-ink-soft text-sm">{note}</p>}
      </div>
      {children}
    </section>
  )
}

/**
 * Takes no props: it finds the current store itself and loads figures that are not part of the
 * summary given to AnalyticsTab. It can therefore be moved without passing anything down.
 */
function Conversion() {
  const query = useQuery(conversionQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  // The result is split into funnel counts, daily rows and the remaining single figures. The
  // funnel counts feed both the cards and the bar chart, so the two agree. Rates are printed with
  // a percent sign and no scaling, so they must arrive as percentages: 42 shows as "42%", but 0.42
  // would show as "0.42%". The daily rows go to the line chart unchanged, so their field names
  // must match the series keys and "date". The 14 days in the titles is fixed text and has to be
  // kept in step with the period the query covers.
  return (
    <QueryState query={query} errorTitle="Failed to load conversion figures">
      {({ funnel, daily, ...figures }) => (
        <Section
          title="Conversion (last 14 days)"
          note="Open carts and reservations are independent signals — a shopper can check out directly without a saved cart or a stock reservation, so paid orders can exceed the carts/reservations still on file. Read these as separate health indicators, not a single strict funnel."
        >
          <StatGrid className="lg:grid-cols-3">
            <StatCard
              label="Open Cart Sessions"
              value={funnel.cartSessions}
              detail="Carts not yet checked out"
            />
            <StatCard
              label="Checkouts Reserved"
              value={funnel.checkoutsReserved}
              detail="Stock-reservation checkouts"
            />
            <StatCard label="Paid Orders" value={funnel.paidOrders} detail="Completed & paid" />
          </StatGrid>
          <StatGrid>
            <StatCard
              label="Cart Abandonment"
              value={`${figures.cartAbandonmentRate}%`}
              detail="Open carts idle 24h+"
            />
            <StatCard
              label="Checkout Abandonment"
              value={`${figures.checkoutAbandonmentRate}%`}
              detail="Of reserved checkouts only"
            />
            <StatCard
              label="Recoverable Cart Value"
              value={formatPrice(figures.recoverableCartValue)}
              detail="Sitting in abandoned carts"
            />
            <StatCard
              label="Paid Revenue"
              value={formatPrice(figures.paidRevenue)}
              detail="Paid orders, 14 days"
            />
          </StatGrid>
          <Chart
            title="Funnel"
            kind="bar"
            height={220}
            look={{ wholeNumbers: true }}
            category="stage"
            series={[{ key: 'count', label: 'Count' }]}
            rows={[
              { stage: 'Carts', count: funnel.cartSessions },
              { stage: 'Checkouts', count: funnel.checkoutsReserved },
              { stage: 'Paid', count: funnel.paidOrders },
            ]}
          />
          <Chart
            title="Daily Trend (14 days)"
            kind="line"
            smooth
            height={260}
            look={{ wholeNumbers: true, dots: false }}
            category="date"
            labels={{ category: formatDayOfMonth, heading: formatDayOfMonth }}
            rows={daily}
            series={[
              { key: 'newCarts', label: 'New Carts' },
              { key: 'abandonedCheckouts', label: 'Abandoned Checkouts', colour: 'var(--color-warning)' },
              { key: 'paidOrders', label: 'Paid Orders', colour: 'var(--color-success)' },
            ]}
          />
        </Section>
      )}
    </QueryState>
  )
}

/**
 * Expects a loaded summary, so the parent has to deal with loading and errors before rendering it.
 */
export function AnalyticsTab({ summary }: { summary: ShoppingSummary }) {
  const { formatPrice } = useCurrency()
  // Where a card pairs a count with a total, they are separate summary fields and neither is
  // worked out from the other. With abandonedCheckoutsToday at 3 and abandonedCheckouts at 40, the
  // card reads 3 with "40 total unrecovered" below it. In the product list, product_id is the row
  // key, so it has to be unique within topProducts.
  return (
    <div className="flex flex-col gap-6">
      <Section
        title="Today's Metrics"
        note={
          <>
            Each big number is <strong>today's</strong> count; the smaller line below it is the running total.
          </>
        }
      >
        <StatGrid className="xl:grid-cols-5">
          <StatCard
            label="Abandoned Checkouts"
            value={summary.abandonedCheckoutsToday}
            detail={`${summary.abandonedCheckouts} total unrecovered`}
          />
          <StatCard
            label="New Carts"
            value={summary.newCarts}
            detail={`${summary.activeCarts} active carts total`}
          />
          <StatCard label="Abandoned Carts" value={summary.abandonedCarts} detail="Idle 24h+" />
          <StatCard label="New Wishlists" value={summary.newWishlists} detail="today" />
          <StatCard label="Cart Value" value={formatPrice(summary.totalCartValue)} />
        </StatGrid>
      </Section>
      <Section title="Top Products in Carts & Wishlists">
        <ResponsiveDataList<ShoppingSummary['topProducts'][number]>
          label="Top products"
          items={summary.topProducts}
          rowKey={(row) => row.product_id}
          primary={(row) => row.product_name}
          trailing={(row) => `${row.total_quantity} total`}
          empty={<EmptyState title="No product data available yet" />}
          columns={[
            { key: 'name', header: 'Product', mobile: 'hidden', cell: (row) => row.product_name },
            {
              key: 'carts',
              header: 'In Carts',
              mobileLabel: 'In carts',
              numeric: true,
              // On small screens this count and the wishlist count keep their own labels. The name
              // and total columns are hidden there, because primary and trailing already show
              // them.
              cell: (row) => row.cart_count,
            },
            {
              key: 'wishes',
              header: 'In Wishlists',
              mobileLabel: 'In wishlists',
              numeric: true,
              // The cart and wishlist counts are shown as supplied. The total beside them is its
              // own field, so don't expect it to be the sum of these two.
              cell: (row) => row.wishlist_count,
            },
            {
              key: 'units',
              header: 'Total Qty',
              mobile: 'hidden',
              numeric: true,
              // Keep this in step with trailing above, which shows the same field as "12 total" on
              // small screens.
              cell: (row) => row.total_quantity,
            },
          ]}
        />
      </Section>
      <Conversion />
    </div>
  )
}
