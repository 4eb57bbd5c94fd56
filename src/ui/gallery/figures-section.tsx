/*
 * Shows stat cards and one chart of each kind used here, fed with constant sample rows. A chart
 * gets its rows, the name of the property that labels them (`category`) and the series, whose keys
 * name the properties to draw. The week's figures serve three charts; the others bring their own
 * rows, and one gets none, to show a chart without data.
 */
import { Chart } from '@/ui/chart'
import { Section } from '@/ui/gallery/section'
import { StatCard, StatGrid } from '@/ui/stat-card'

/**
 * The remainders give uneven figures that are the same on each load: Thursday, index 3, has 900 +
 * 1101 % 800 = 1201 at the till and 300 + 633 % 500 = 433 online.
 */
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'].map((day, index) => ({
  day,
  till: 900 + ((index * 367) % 800),
  online: 300 + ((index * 211) % 500),
}))

/**
 * Each key must be a property of the rows in `DAYS`. Visits takes the first series alone.
 */
const SERIES = [
  { key: 'till', label: 'At the till' },
  { key: 'online', label: 'Online' },
]

/**
 * The fixed locale groups digits with commas whatever the browser's language: 1201 becomes
 * "$1,201".
 */
const dollars = (value: number) => `$${value.toLocaleString('en-US')}`

export function FiguresSection() {
  return (
    <Section title="Figures">
      <StatGrid>
        <StatCard label="Sales today" value="$4,218.00" detail="12% more than last Tuesday" tone="success" />
        <StatCard label="Orders" value="86" detail="3 waiting to be packed" tone="warning" />
        <StatCard label="Average sale" value="$49.05" detail="As last week" />
        <StatCard label="Returns" value="" loading />
      </StatGrid>
      <div className="grid gap-4 lg:grid-cols-2">
        <Chart title="Sales by day" kind="line" rows={DAYS} category="day" series={SERIES} format={dollars} />
        <Chart
          title="Sales by channel"
          kind="bar"
          stacked
          rows={DAYS}
          category="day"
          series={SERIES}
          format={dollars}
        />
        <Chart
          title="Best sellers"
          kind="horizontal-bar"
          rows={[
            { name: 'Espresso beans', sold: 84 },
            { name: 'Green tea, loose', sold: 61 },
            { name: 'Stoneware cup', sold: 22 },
          ]}
          category="name"
          series={[{ key: 'sold', label: 'Sold' }]}
        />
        <Chart
          title="Payment methods"
          kind="donut"
          rows={[
            { name: 'Card', sum: 640 },
            { name: 'Cash', sum: 280 },
            { name: 'Gift card', sum: 80 },
          ]}
          category="name"
          series={[{ key: 'sum', label: 'Takings' }]}
          format={dollars}
        />
        <Chart title="Visits" kind="area" rows={DAYS} category="day" series={SERIES.slice(0, 1)} />
        <Chart title="Refunds" rows={[]} category="day" series={SERIES} />
      </div>
    </Section>
  )
}
