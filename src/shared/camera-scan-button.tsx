/*
 * Runs one camera scan per press and passes the code it reads to the parent. The outcome carries
 * either a barcode or a failure, and a failure is turned into a toast.
 */
import { Camera } from 'lucide-react'
import { useState } from 'react'
import { isCameraScanAvailable, scanBarcodeWithCamera } from '@/devices/camera-scan'
import { cameraScanErrorMessage } from '@/devices/camera-scan-error'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { toast } from '@/ui/toast'

export interface CameraScanButtonProps {
  onScan: (code: string) => void
  /** Small, beside a field; otherwise it fills the width. */
  compact?: boolean
  disabled?: boolean
  className?: string
}

/** Reads a code with the phone's camera; elsewhere there is nothing to show. */
export function CameraScanButton({ onScan, compact = false, disabled, className }: CameraScanButtonProps) {
  // The hook stands before the early return, since React needs the same hooks on every render.
  const [scanning, setScanning] = useState(false)
  if (!isCameraScanAvailable()) return null

  async function scan() {
    setScanning(true)
    const result = await scanBarcodeWithCamera()
    // Cleared before the outcome is handled, so the button is no longer busy when the parent gets
    // the code.
    setScanning(false)
    if (result.barcode !== null) return onScan(result.barcode)
    const title = cameraScanErrorMessage(result.failure)
    // A failure for which there is no message ends the scan without a toast.
    if (title) toast({ title, variant: 'destructive' })
  }
  return (
    <Button
      icon={<Camera />}
      busy={scanning}
      disabled={disabled}
      onClick={scan}
      className={cn(!compact && 'w-full', className)}
    >
      {scanning ? 'Scanning…' : 'Scan'}
    </Button>
  )
}
