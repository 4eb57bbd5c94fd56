/*
 * Puts the order list and the saved customer messages into two tabs under one header, whose button
 * follows the open tab. A single useOrderActions call serves the whole page: the list works orders
 * through it, its permission decides who may create or change messages, and its dialogs are
 * rendered once, outside the tabs, so they don't depend on which tab is open. The message editor
 * is mounted only while `editing` is set, so closing it drops whatever was typed.
 */
import { useIsFetching, useQueryClient } from '@tanstack/react-query'
import { Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import type { OrderStatusNotePreset } from '@/services/online-orders/order-notes-service'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { toastError } from '@/ui/toast'
import { OrderList } from './order-list'
import { SavedMessageEditor } from './saved-message-editor'
import { SavedMessagesManager } from './saved-messages-manager'
import { useOrderActions } from './use-order-actions'

const TABS = [
  { value: 'orders', label: 'Order List' },
  { value: 'updates', label: 'Customer Updates' },
] as const

export default function OrdersPage() {
  // Query keys match by prefix, so this one covers the store's order queries whatever follows in
  // their keys, for the refresh as well as for the busy state.
  const queryKey = [useStoreId(), 'online-orders']
  const queryClient = useQueryClient()
  const isRefreshing = useIsFetching({ queryKey }) > 0
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('orders')
  // Null means closed, `{}` opens an empty editor, and `{ preset }` edits that message.
  const [editing, setEditing] = useState<{ preset?: OrderStatusNotePreset } | null>(null)
  const actions = useOrderActions()

  // Without `throwOnError`, invalidateQueries swallows failed refetches and the toast would not
  // appear.
  const refresh = () =>
    queryClient
      .invalidateQueries({ queryKey }, { throwOnError: true })
      .catch(() => toastError('Failed to refresh orders. Please try again.'))

  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Orders"
        actions={
          tab === 'orders' ? (
            <Button icon={<RefreshCw />} busy={isRefreshing} onClick={refresh}>
              Refresh
            </Button>
          ) : (
            actions.mayHandle && (
              <Button variant="primary" icon={<Plus />} onClick={() => setEditing({})}>
                New message
              </Button>
            )
          )
        }
      />
      <Tabs label="Orders" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="orders">
          <OrderList actions={actions} />
        </TabPanel>
        <TabPanel value="updates">
          <SavedMessagesManager mayChange={actions.mayHandle} onEdit={(preset) => setEditing({ preset })} />
        </TabPanel>
      </Tabs>
      {editing && <SavedMessageEditor preset={editing.preset} onClose={() => setEditing(null)} />}
      {actions.dialogs}
    </div>
  )
}
