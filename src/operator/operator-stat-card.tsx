/*
 * Shows one figure of the console, and makes the whole card a link if there is a list behind it
 * that the operator may open.
 */
import type { LucideIcon } from 'lucide-react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { isNone, StatCard } from '@/ui/stat-card'
import { useMayOpen } from './use-may-open'

/**
 * The closing exclamation mark makes the colour important, so that it wins over the colour
 * StatCard gives its icon.
 */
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
  /** The list of what it counts. */
  to?: string
}

export function OperatorStatCard({
  title,
  value,
  hint,
  icon: Icon,
  tone = 'default',
  loading,
  to,
}: OperatorStatCardProps) {
  const isLink = useMayOpen()(to)
  // A value that isNone takes the default tone, whatever tone was asked for: a warning about
  // nothing would mislead.
  const card = (
    <StatCard
      label={title}
      value={value}
      detail={hint}
      loading={loading}
      icon={<Icon aria-hidden="true" className="order-last ml-auto" />}
      className={cn(
        STAT_CARD_TONE_CLASSES[isNone(value) ? 'default' : tone],
        isLink && 'h-full transition-colors hover:border-line-strong',
      )}
    />
  )
  // Without the right to open the list the figure still shows, but as a plain card.
  if (!to || !isLink) return card
  return (
    <Link to={to} className="focus-ring block min-w-0 rounded-xl">
      {card}
    </Link>
  )
}
