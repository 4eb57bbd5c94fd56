import { Dialog } from '@/ui/dialog'
import { StatCard } from '@/ui/stat-card'

interface PerformanceDialogProps {
  name: string
  /** Formatted figures by their label. */
  figures: Record<string, string>
  onClose: () => void
}

/** What the tills have counted for one campaign or promotion. */
export function PerformanceDialog({ name, figures, onClose }: PerformanceDialogProps) {
  return (
    <Dialog title={name} description="Performance so far" onClose={onClose}>
      <div className="grid grid-cols-2 gap-3 sm:grid-cols-3">
        {Object.entries(figures).map(([label, value]) => (
          <StatCard key={label} label={label} value={value} />
        ))}
      </div>
    </Dialog>
  )
}
