/*
 * Lets a store use its own Gemini key, through a button that opens the key dialog. One status
 * query decides both whether the button appears and what it says. The dialog is mounted only while
 * open, so each opening starts with fresh state.
 */
import { useQuery } from '@tanstack/react-query'
import { KeyRound } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { disconnectGeminiKey, getGeminiKeyStatus, saveGeminiKey } from '@/services/media/gemini-key-service'
import { OwnKeyDialog } from '@/shared/providers/own-key-dialog'
import { Button } from '@/ui/button'

/**
 * The query puts the store's id in front of this, while the dialog receives it without the id.
 */
const STATUS_KEY = ['gemini-key']

/** For those who may manage the store's credentials. */
export function OwnMediaKeyButton() {
  const storeId = useStoreId()
  const canManage = usePermissions().hasPermission('manage_integrations')
  const [isOpen, setIsOpen] = useState(false)
  const { data: status } = useQuery({
    queryKey: [storeId, ...STATUS_KEY],
    queryFn: () => getGeminiKeyStatus(storeId),
    enabled: canManage,
  })
  // No status covers three cases: the query is disabled for lack of permission, still loading, or
  // its first load failed.
  if (!status) return null
  return (
    <>
      <Button
        size="sm"
        variant="ghost"
        icon={<KeyRound />}
        className="self-start"
        onClick={() => setIsOpen(true)}
      >
        {status.connected ? 'Your own key · Manage' : 'Use your own key'}
      </Button>
      {isOpen && (
        <OwnKeyDialog
          provider="Gemini"
          placeholder="AIza…"
          usedBy="AI media"
          isConnected={status.connected}
          saveKey={saveGeminiKey}
          disconnectKey={disconnectGeminiKey}
          statusKey={STATUS_KEY}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  )
}
