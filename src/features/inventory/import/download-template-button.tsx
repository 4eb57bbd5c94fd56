/*
 * Passes the given categories to `downloadInventoryTemplate` on a click; where the caller has
 * none, that is an empty list rather than undefined.
 */
import { Download } from 'lucide-react'
import { Button } from '@/ui/button'
import { downloadInventoryTemplate } from './inventory-template'

export interface DownloadTemplateButtonProps {
  categories?: readonly { name: string }[]
  className?: string
}

export function DownloadTemplateButton({ categories = [], className }: DownloadTemplateButtonProps) {
  return (
    <Button icon={<Download />} className={className} onClick={() => downloadInventoryTemplate(categories)}>
      Download Template
    </Button>
  )
}
