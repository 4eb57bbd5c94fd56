/*
 * Holds the open state and the two shapes, and mounts the generator modal only while it is open.
 * The modal's other choices therefore start afresh each time, whereas the shapes outlive it.
 */
import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { Button } from '@/ui/button'
import { AiBannerGeneratorModal, type BannerRequest } from './ai-banner-generator-modal'

/**
 * Everything beyond these three props is passed on to the modal as it came.
 */
interface Props extends BannerRequest {
  label: string
  title?: string
  disabled?: boolean
}

/** Opens the banner generator for a saved record. The chosen shapes last as long as the form does. */
export function AiBannerButton({ label, title, disabled, ...request }: Props) {
  const storeId = useStoreId()
  const [isOpen, setIsOpen] = useState(false)
  const [ratios, setRatios] = useState({ desktop: '21:9', mobile: '4:5' })
  return (
    <>
      <Button size="sm" icon={<Sparkles />} title={title} disabled={disabled} onClick={() => setIsOpen(true)}>
        {label}
      </Button>
      {isOpen && (
        <AiBannerGeneratorModal
          {...request}
          storeId={storeId}
          ratios={ratios}
          onRatiosChange={setRatios}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  )
}
