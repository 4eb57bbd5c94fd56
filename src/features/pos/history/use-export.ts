import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'

/** Writes a file and returns the toast's text. It may report progress as a count of sales. */
export type WriteFile = (storeId: string, onProgress: (read: number) => void) => Promise<string>

/** The target of one download button. */
export function useExport(write: WriteFile) {
  const [read, setRead] = useState(0)
  const { mutate, isPending } = useStoreMutation({
    mutationFn: (storeId) => {
      setRead(0)
      return write(storeId, setRead)
    },
    successToast: (description) => ({ title: 'Export Successful', description, variant: 'success' }),
    errorToast: { title: 'Export Failed', description: 'The file could not be made. Please try again.' },
  })
  return { start: () => mutate(), isRunning: isPending, read: isPending ? read : 0 }
}
