import { useEffect, useState } from 'react'
import { Skeleton } from '@/ui/skeleton'

export interface QrCodeProps {
  /** What the code says: usually an address. */
  text: string
  /** What it is for, for screen readers. */
  label: string
  /** Pixels. */
  size?: number
}

/** A QR code, rendered locally so that its content reaches no other service. */
export function QrCode({ text, label, size = 200 }: QrCodeProps) {
  const [drawnCode, setDrawnCode] = useState({ text: '', image: '' })
  useEffect(() => {
    let isCurrent = true
    import('qrcode')
      .then(({ toDataURL }) => toDataURL(text, { width: size * 2, margin: 1 }))
      .then((image) => isCurrent && setDrawnCode({ text, image }))
    return () => {
      isCurrent = false
    }
  }, [text, size])
  if (drawnCode.text !== text) return <Skeleton style={{ width: size, height: size }} />
  return <img src={drawnCode.image} alt={label} width={size} height={size} />
}
