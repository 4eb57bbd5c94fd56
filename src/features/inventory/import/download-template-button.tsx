import { Download } from 'lucide-react'
import { downloadInventoryTemplate } from '@/features/inventory/import/inventory-template'
import { Button } from '@/ui/button'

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
