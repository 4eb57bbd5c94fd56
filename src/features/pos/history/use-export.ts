import { useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { toast } from '@/ui/toast'

/** Writes a file and returns the toast's text. It may report progress as a count of sales. */
export type WriteFile = (storeId: string, onProgress: (read: number) => void) => Promise<string>

/** The target of one download button. */
export function useExport(write: WriteFile) {
  const { storeId } = useCurrentStore()
  const [read, setRead] = useState<number | null>(null)

  async function start() {
    if (!storeId) return
    setRead(0)
    try {
      toast({ title: 'Export Successful', description: await write(storeId, setRead), variant: 'success' })
    } catch (error) {
      console.error('Error exporting sales:', error)
      toast({
        title: 'Export Failed',
        description: 'The file could not be made. Please try again.',
        variant: 'destructive',
      })
    }
    setRead(null)
  }
  return { start, isRunning: read !== null, read: read ?? 0 }
}
