import { useQuery } from '@tanstack/react-query'
import { RotateCw } from 'lucide-react'
import { useState } from 'react'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { TabPanel, Tabs } from '@/ui/tabs'
import {
  type AccountMappingItem,
  type Choices,
  groupAccounts,
  mappingItems,
  selectionOf,
} from './account-mapping'
import { mappingQuery } from './quickbooks-service'

interface AccountMappingBoxProps {
  storeId: string
  isSaving: boolean
  onSave: (mappings: AccountMappingItem[]) => void
}

export function AccountMappingBox({ storeId, isSaving, onSave }: AccountMappingBoxProps) {
  const platform = usePlatformDisplayName()
  const { data, error, isFetching, refetch } = useQuery(mappingQuery(storeId))
  const [choices, setChoices] = useState<Choices>({})
  const [tab, setTab] = useState('')
  const groups = groupAccounts(data?.accounts ?? [])
  const open = groups.find(({ name }) => name === tab) ?? groups[0]
  const options = [
    { value: '', label: '— Not mapped —' },
    ...(data?.qbo_accounts ?? []).map(({ id, name, type }) => ({ value: id, label: `${name} (${type})` })),
  ]

  async function refresh() {
    if ((await refetch()).isSuccess) setChoices({})
  }

  return (
    <div className="flex flex-col gap-3 border-line-soft border-y py-4 text-sm">
      <div className="flex items-start justify-between gap-4">
        <div>
          <h4 className="font-semibold text-ink">Account mapping</h4>
          <p className="mt-0.5 text-ink-soft">
            Which QuickBooks account each {platform} account posts to. An entry hitting an unmapped account is
            skipped, never guessed.
          </p>
        </div>
        <Button size="sm" icon={<RotateCw />} busy={isFetching} onClick={refresh}>
          Refresh
        </Button>
      </div>
      {isFetching && (
        <p role="status" className="text-ink-soft">
          Loading your QuickBooks accounts…
        </p>
      )}
      {error && !isFetching && (
        <Notice tone="danger">
          {getEdgeErrorMessage(error, 'Could not load your QuickBooks accounts.')}
        </Notice>
      )}
      {data && !open && !isFetching && <p className="text-ink-soft">No mappable accounts detected yet.</p>}
      {data && open && (
        <>
          <Tabs
            label="Account groups"
            items={groups.map(({ name, accounts }) => ({
              value: name,
              label: `${name} (${accounts.length})`,
            }))}
            value={open.name}
            onValueChange={setTab}
          >
            <TabPanel value={open.name}>
              <table className="w-full table-fixed text-left">
                <thead className="text-ink-soft text-xs">
                  <tr>
                    <th className="w-2/5 pb-2 font-medium">{platform} account</th>
                    <th className="pb-2 font-medium">QuickBooks account</th>
                  </tr>
                </thead>
                <tbody>
                  {open.accounts.map((account) => (
                    <tr key={account.mv_account_code} className="border-line-soft border-t">
                      <td className="py-2 pr-3">
                        <div className="text-ink">{account.mv_account_name}</div>
                        <div className="text-ink-faint text-xs tabular-nums">{account.mv_account_code}</div>
                      </td>
                      <td>
                        <Select
                          aria-label={`QuickBooks account for ${account.mv_account_name}`}
                          options={options}
                          value={selectionOf(account, choices)}
                          onValueChange={(id) => setChoices({ ...choices, [account.mv_account_code]: id })}
                        />
                      </td>
                    </tr>
                  ))}
                </tbody>
              </table>
            </TabPanel>
          </Tabs>
          <Button
            variant="primary"
            className="self-start"
            busy={isSaving}
            onClick={() => onSave(mappingItems(data, choices))}
          >
            {isSaving ? 'Saving…' : 'Save mapping'}
          </Button>
        </>
      )}
    </div>
  )
}
