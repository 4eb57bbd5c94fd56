import type { LucideIcon } from 'lucide-react'
import { StatCard } from '@/ui/stat-card'

const STAT_CARD_TONE_CLASSES = {
  default: '[&_svg]:text-ink-faint!',
  warning: '[&_svg]:text-warning!',
  success: '[&_svg]:text-success!',
  danger: '[&_svg]:text-danger!',
}

export interface OperatorStatCardProps {
  title: string
  value: string | number
  hint?: string
  icon: LucideIcon
  /** Colours the icon only. */
  tone?: keyof typeof STAT_CARD_TONE_CLASSES
  loading?: boolean
}

export function OperatorStatCard({
  title,
  value,
  hint,
  icon: Icon,
  tone = 'default',
  loading,
}: OperatorStatCardProps) {
  return (
    <StatCard
      label={title}
      value={value}
      detail={hint}
      loading={loading}
      icon={<Icon aria-hidden="true" className="order-last ml-auto" />}
      className={STAT_CARD_TONE_CLASSES[tone]}
    />
  )
}
