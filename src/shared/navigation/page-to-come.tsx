import { Hourglass } from 'lucide-react'
import { EmptyState } from '@/ui/empty-state'

/** Stands in the place of a page, or a section of one, that the app doesn't have yet. */
export default function PageToCome() {
  return <EmptyState icon={<Hourglass />} title="This page isn't available yet." className="py-24" />
}
