import { Select } from '@/ui/select'
import { RANGES, useExpenseScope } from './use-expense-scope'

export function RangeSelect({ forCharts = false }: { forCharts?: boolean }) {
  const { range, setRange } = useExpenseScope()
  return (
    <Select
      aria-label="Date range"
      className="w-auto min-w-36"
      placeholder={range ? undefined : 'Custom dates'}
      value={range?.value ?? ''}
      onValueChange={setRange}
      options={RANGES.map((one) => ({
        value: one.value,
        label: forCharts && 'chartLabel' in one ? one.chartLabel : one.label,
      }))}
    />
  )
}
