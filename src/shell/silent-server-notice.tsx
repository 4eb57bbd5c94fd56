import { useSyncExternalStore } from 'react'
import { isServerSilent, watchServerSilence } from '@/foundation/runtime/server-silence'
import { Notice } from '@/ui/notice'

/** The one report, on every page, of a server that doesn't answer. It goes with the next answer. */
export function SilentServerNotice() {
  if (!useSyncExternalStore(watchServerSilence, isServerSilent)) return null
  return (
    <div className="pointer-events-none fixed inset-x-2 top-[calc(8px+var(--safe-top))] z-100 mx-auto max-w-90 sm:top-[calc(4.25rem+var(--safe-top))] print:hidden">
      <Notice tone="danger" title="The server isn't answering" className="shadow-pop">
        Check your connection. This page goes on as soon as there is an answer.
      </Notice>
    </div>
  )
}
