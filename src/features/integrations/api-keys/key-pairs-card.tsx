/*
 * Lets the user generate, view and revoke API key pairs for one environment at a time. The pairs
 * come from the query, which has no key text; the texts of newly generated pairs live in this
 * component's state and meet the list by key id in renderValue. Generating fills texts and
 * shownIds, and a timer later masks the same ids. The chosen tab steers the filter, the headings,
 * the advice and the environment that a new pair is made for.
 */
import { useQuery } from '@tanstack/react-query'
import { KeyRound, Plus } from 'lucide-react'
import { useState } from 'react'
import { useKeyPrefix } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { API_ACCESS_KEY } from '@/services/connect/connected-apps-service'
import { type KeyEnvironment, keyStart } from '@/services/settings/api-key-format'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { ConfigurableSectionCard } from '@/shared/providers/configurable-section-card'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { SubTabBar } from '../sub-tab-bar'
import { generateKeyPair, keyPairsQuery } from './api-keys-service'
import { KeyPairList } from './key-pair-list'
import { SecretValue, SHOWN_MS } from './secret-value'

const TABS = [
  { id: 'production', label: 'Production Keys' },
  { id: 'sandbox', label: 'Sandbox Keys' },
] as const

/**
 * Title first, then description: the card takes them apart by position.
 */
const HEADINGS = {
  production: [
    'Production Key Pairs',
    'Each pair contains a matched secret key and publishable key for live data.',
  ],
  sandbox: [
    'Sandbox Key Pairs',
    'Fully isolated from production. Payment providers switch to test mode automatically.',
  ],
}

function Advice({ environment }: { environment: KeyEnvironment }) {
  const prefix = useKeyPrefix()
  return environment === 'production' ? (
    <Notice title="Security Best Practices">
      <ul>
        <li>
          • Secret key (<code>{keyStart(prefix, 'secret', environment)}</code>): server-side only — Node.js,
          edge functions, backend APIs
        </li>
        <li>
          • Publishable key (<code>{keyStart(prefix, 'publishable', environment)}</code>): safe in browsers
          and mobile apps; read-only access
        </li>
        <li>• Keys are shown only once at generation — save them immediately</li>
        <li>• Never commit either key to version control</li>
      </ul>
    </Notice>
  ) : (
    <Notice title="Sandbox Environment">
      <ul>
        <li>
          • Sandbox data is fully isolated from production — no live customers, orders, or payments affected
        </li>
        <li>
          • Payment providers switch to test mode automatically with <code>_test_</code> keys
        </li>
        <li>
          • Every response is labelled with the environment header: <code>sandbox</code>
        </li>
        <li>• Same API endpoint as production — only the key changes</li>
      </ul>
    </Notice>
  )
}

export function KeyPairsCard({ storeId }: { storeId: string }) {
  const query = useQuery(keyPairsQuery(storeId))
  const [environment, setEnvironment] = useState<KeyEnvironment>('production')
  // By key id. The text of a key stays out of the query cache, and is gone when the section closes.
  const [texts, setTexts] = useState<Record<string, string>>({})
  // Ids whose text stands unmasked. An id may occur twice without harm, because mask drops every
  // match: from [a, b, a], mask([a]) leaves [b].
  const [shownIds, setShownIds] = useState<string[]>([])
  // Both helpers work from the current state, because the timer below calls mask long after the
  // render that created it.
  const show = (ids: string[]) => setShownIds((all) => [...all, ...ids])
  const mask = (ids: string[]) => setShownIds((all) => all.filter((id) => !ids.includes(id)))
  const generate = useStoreMutation({
    mutationFn: generateKeyPair,
    invalidates: [API_ACCESS_KEY],
    onSuccess(created) {
      // Merged, so the texts of pairs generated earlier in this visit can still be shown and
      // copied.
      setTexts((all) => ({ ...all, ...created }))
      show(Object.keys(created))
      // The timer holds the ids of its own pair. If a second pair is made 10 seconds after the
      // first, the first is masked at 30 seconds and the second at 40. Masking leaves the text in
      // place, so it can be shown again.
      setTimeout(() => mask(Object.keys(created)), SHOWN_MS)
    },
    errorToast: 'Failed to generate key pair',
  })

  // Text is at hand for keys generated since the card was mounted. For others the note takes the
  // place of a value, since the query has nothing to show for them.
  function renderValue(id: string) {
    const text = texts[id]
    if (!text) return <em className="text-ink-soft text-xs">Key hidden — shown once at generation</em>
    return (
      <SecretValue
        text={text}
        isShown={shownIds.includes(id)}
        onShownChange={(isShown) => (isShown ? show : mask)([id])}
      />
    )
  }
  // Comparing two yes-or-no answers puts a pair under exactly one tab: production under
  // Production, and whatever else the backend may name, such as test, under Sandbox. Comparing the
  // names directly would hide a pair with an unexpected one.
  const pairs =
    query.data?.filter((pair) => (pair.environment === 'production') === (environment === 'production')) ?? []
  const [title, description] = HEADINGS[environment]
  const generateButton = (
    <Button
      variant="primary"
      icon={<Plus />}
      busy={generate.isPending}
      onClick={() => generate.mutate(environment)}
    >
      Generate Key Pair (Manual)
    </Button>
  )
  // isEmpty is passed because the query can hold pairs while the chosen tab has none, for example
  // two sandbox pairs seen from Production.
  return (
    <ConfigurableSectionCard
      title="API Keys"
      description="Create and manage publishable & secret keys. So far they are good for one thing: sending products to POST /v1/ingest/products."
      icon={KeyRound}
      active={false}
      defaultExpanded
    >
      <SubTabBar tabs={TABS} value={environment} onChange={setEnvironment} />
      <div className="flex flex-wrap items-start justify-between gap-3 text-sm">
        <div>
          <p className="font-medium">{title}</p>
          <p className="text-ink-soft">{description}</p>
        </div>
        {generateButton}
      </div>
      <QueryState
        query={query}
        isEmpty={!pairs.length}
        empty={
          <EmptyState
            icon={<KeyRound />}
            title="No key pairs generated yet"
            description='Click "Generate Key Pair" to create a matched secret + publishable pair'
            action={firstStep(generateButton, 'Generate your first key pair')}
          />
        }
      >
        {() => <KeyPairList pairs={pairs} renderValue={renderValue} />}
      </QueryState>
      <Advice environment={environment} />
    </ConfigurableSectionCard>
  )
}
