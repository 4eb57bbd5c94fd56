/*
 * Lets the user pick which sales channel a report covers, passing fixed options to `ChoiceSelect`
 * while the caller holds the chosen value.
 */
import type { ReportChannel } from '@/services/reports/report-periods'
import { ChoiceSelect } from './choice-select'

const CHANNELS = [
  { value: 'both', label: 'All sales' },
  { value: 'pos', label: 'In-store (POS)' },
  { value: 'online', label: 'Online orders' },
] as const

export function ChannelSelect(props: {
  value: ReportChannel
  onValueChange: (channel: ReportChannel) => void
}) {
  return (
    <ChoiceSelect
      label="Sales channel"
      title="Which sales feed the figures below"
      options={CHANNELS}
      {...props}
    />
  )
}
