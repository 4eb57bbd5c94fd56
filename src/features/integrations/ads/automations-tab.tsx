/*
 * Gathers the ways to automate ads on one platform: assistant prompts, held changes, template
 * rules, a custom builder and the autonomous settings. Rules and autonomous settings come from two
 * separate queries, so one can fail or load without hiding the other. Adding, switching and
 * deleting rules share a single mutation, told apart by the op it sends, and each success marks
 * the rule list stale. The autonomous settings also feed a warning in the rule list, which ties
 * the two halves together.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import { AD_AUTOMATION_STARTERS } from '@/services/integrations/ad-prompts'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { AdPlatform } from './ad-platform'
import { adsKey, autonomousQuery, rulesQuery } from './ads-service'
import { AutomationBuilder } from './automation-builder'
import { AutonomousCard } from './autonomous-card'
import { HeldChangesCard } from './held-changes-card'

export function AutomationsTab({ platform }: { platform: AdPlatform }) {
  const assistant = useAssistantDisplayName()
  const panel = useAssistantPanel()
  const canAsk = useAssistantEnabled()
  const list = useQuery(rulesQuery(platform, useStoreId()))
  const autonomous = useQuery(autonomousQuery(platform, useStoreId()))
  // True only once the settings have loaded, so the warning does not appear while they load or
  // when they fail at first. A missing config, a missing cap and a cap of 0 all count as no cap: 0
  // gives true, 500 gives false.
  const hasNoCap = autonomous.isSuccess && !autonomous.data.config?.max_monthly_spend_usd
  const [isBuilding, setIsBuilding] = useState(false)
  // The body is merged into the platform call as it stands, so each caller must supply the fields
  // its op needs: an id to delete, an id and enabled to toggle, a rule to save.
  const change = useStoreMutation({
    mutationFn: (storeId, body: { op: string; id?: string; enabled?: boolean; rule?: object }) =>
      platform.call({ storeId, ...body }),
    invalidates: [adsKey(platform, 'list_rules')],
    // Only an added rule is announced here. For a toggle or a delete this gives false, and the
    // change shows in the list itself once it has been fetched again.
    successToast: (_, { op }) => op === 'save_rule' && 'Rule added',
    errorToast: 'Could not save',
  })
  const retry = useRetryKey()
  const { confirmDelete, dialog } = useConfirmDialog()
  // Nothing is sent until the dialog resolves to a yes. The rule name is used for the question
  // alone, and the id decides what is deleted.
  const askToDelete = async (id: string, name: string) => {
    const effect = 'It changes nothing in your ad account any more.'
    if (await confirmDelete(`"${name}"`, { effect, permanent: true }))
      change.mutate({ op: 'delete_rule', id })
  }
  // The rule id comes from the retry key for this template, and the key is renewed only after a
  // success. A failed add therefore does not renew it, so a second try is not treated as a new
  // rule by this code. Condition and action go out empty, which leaves template_key as the only
  // thing here that says what the rule does. The template buttons are disabled while any change is
  // pending, which stops a double press from adding twice.
  const add = (template_key: string, name: string) =>
    change.mutate(
      {
        op: 'save_rule',
        rule: {
          id: retry.keyFor(template_key),
          name,
          template_key,
          condition: {},
          action: {},
          enabled: true,
        },
      },
      { onSuccess: retry.renew },
    )
  // The builder is mounted only while isBuilding is true, so every opening starts with an empty
  // description and a new id. The toggle sends the opposite of the value on screen and is not
  // updated ahead of the answer, so the badge turns only after the list is refetched. The spend
  // warning needs three things at once: the rule is on, it is the raise_budget_on_roas template,
  // and no cap is set. With the rule off, or with a cap of 500, nothing is shown.
  return (
    <>
      {dialog}
      <div className="flex flex-wrap items-center gap-2 text-ink-soft text-sm">
        Ask {assistant}:
        {Object.entries(AD_AUTOMATION_STARTERS).map(([label, text]) => (
          <Button key={label} size="sm" disabled={!canAsk} onClick={() => panel.open(text)}>
            {label}
          </Button>
        ))}
      </div>
      <HeldChangesCard platform={platform} />
      <QueryState query={list}>
        {({ rules, templates }) => (
          <>
            <Card title="Rule templates">
              <div className="grid gap-2 sm:grid-cols-2">
                {Object.entries(templates).map(([key, { label }]) => (
                  <Button
                    key={key}
                    icon={<Plus />}
                    className="h-auto justify-start whitespace-normal py-2 text-left"
                    disabled={change.isPending}
                    onClick={() => add(key, label)}
                  >
                    {label}
                  </Button>
                ))}
              </div>
            </Card>
            {rules.length > 0 && (
              <Card title="Active rules">
                <ul className="divide-y divide-line text-sm">
                  {rules.map(({ id, name, template_key, enabled }) => (
                    <li key={id} className="flex items-center gap-3 py-1.5">
                      <span className="flex-1">
                        {name}
                        {enabled && template_key === 'raise_budget_on_roas' && hasNoCap && (
                          <span className="block text-warning-ink">
                            Waits until you set a max monthly spend below.
                          </span>
                        )}
                      </span>
                      <button
                        type="button"
                        className="focus-ring tap rounded-full"
                        aria-pressed={enabled}
                        onClick={() => change.mutate({ op: 'toggle_rule', id, enabled: !enabled })}
                      >
                        <Badge tone={enabled ? 'success' : 'neutral'}>{enabled ? 'On' : 'Off'}</Badge>
                      </button>
                      <IconButton
                        label="Delete rule"
                        icon={<Trash2 />}
                        onClick={() => askToDelete(id, name)}
                      />
                    </li>
                  ))}
                </ul>
              </Card>
            )}
          </>
        )}
      </QueryState>
      <Card
        title="Custom automation (AI)"
        description={`Describe what the templates don't cover, such as “boost my best-converting in-stock products and pause anything under 15% margin”. The AI Builder makes an automation that reads your store's live data and manages your ${platform.adsName} on its own, safely.`}
      >
        <Button onClick={() => setIsBuilding(true)}>Build a custom automation</Button>
      </Card>
      <QueryState query={autonomous}>
        {({ config }) => <AutonomousCard platform={platform} config={config} />}
      </QueryState>
      {isBuilding && <AutomationBuilder platform={platform} onClose={() => setIsBuilding(false)} />}
    </>
  )
}
