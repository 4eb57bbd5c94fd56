/*
 * Turns a plain-language description into a custom automation in two steps inside one dialog. The
 * first step sends the text to the builder, and the second shows the resulting draft and stores it
 * as an enabled extension. Which step is on screen follows from whether the build mutation holds a
 * draft, so no separate step state exists. Errors from both mutations appear in the dialog.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { buildExtension } from '@/services/integrations/extension-builder'
import type { ExtensionDraft } from '@/services/integrations/extension-catalogue'
import { createExtension } from '@/services/integrations/extensions-service'
import { TextareaField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { DraftDialog } from '@/ui/draft-dialog'
import { Notice } from '@/ui/notice'
import type { AdPlatform } from './ad-platform'

/**
 * An empty description passes this schema; the Generate button is what holds it back, through
 * isBlank. Trimming here means the platform preamble is joined to text without outer spaces.
 */
const schema = z.object({ description: z.string().trim() })

export function AutomationBuilder({ platform, onClose }: { platform: AdPlatform; onClose: () => void }) {
  // The id is made once for each opening of the dialog, since React calls the initialiser only on
  // mount. Every save from this dialog sends the same id, including one made after a failure or
  // after going back and generating again.
  const [id] = useState(newId)
  const build = useStoreMutation({
    mutationFn: (storeId, { description }: z.infer<typeof schema>) =>
      buildExtension(storeId, { description: platform.automationPreamble + description, kind: 'automation' }),
    errorToast: false,
  })
  // The draft is spread first so that the fields after it win: kind and enabled are fixed whatever
  // the builder returned. A draft with no trigger event gets 'ads.review', while one that names
  // another event keeps it.
  const save = useStoreMutation({
    mutationFn: (storeId, draft: ExtensionDraft) =>
      createExtension(storeId, {
        id,
        extension: {
          ...draft,
          kind: 'automation',
          trigger_event: draft.trigger_event ?? 'ads.review',
          enabled: true,
        },
      }),
    invalidates: [['extensions']],
    successToast: { title: 'Custom automation created', description: 'It is live and will run on schedule.' },
    errorToast: false,
    onClose,
  })
  const form = useZodForm({ schema, defaultValues: { description: '' }, onSubmit: build.mutateAsync })
  const isBlank = !form.watch('description').trim()
  const built = build.data?.data
  // A missing trigger and 'ads.review' are both listed as Schedule further down, matching the
  // default that save fills in. Any other event is shown by its own name.
  const trigger = built?.extension.trigger_event
  const isBusy = build.isPending || save.isPending
  // A build can succeed as a request and still bring a reply in place of a draft, and that text is
  // shown in the same notice as a failure. The first value present wins, so a build error hides a
  // save error.
  const error = build.error?.message ?? build.data?.reply ?? save.error?.message
  // Resetting the build removes its draft, which brings the description form back with the text
  // still in it. The save is reset as well, or its old error would stay above the form.
  function back() {
    build.reset()
    save.reset()
  }
  const footer = built ? (
    <>
      <Button disabled={isBusy} onClick={back}>
        Back
      </Button>
      <Button variant="primary" busy={isBusy} onClick={() => save.mutate(built.extension)}>
        Save & activate
      </Button>
    </>
  ) : (
    <>
      <Button disabled={isBusy} onClick={onClose}>
        Cancel
      </Button>
      <Button variant="primary" busy={isBusy} disabled={isBlank} onClick={() => form.submit()}>
        {isBusy ? 'Building…' : 'Generate'}
      </Button>
    </>
  )
  // Closing is ignored while a build or save is pending, so the dialog stays to show the outcome.
  // Text counts as unsaved once it is more than spaces, and also while a finished draft is on
  // show.
  return (
    <DraftDialog
      unsaved={!isBlank && !isBusy}
      title="Build a custom automation"
      onClose={() => isBusy || onClose()}
      footer={footer}
    >
      <div className="flex flex-col gap-4 text-sm">
        {error && <Notice tone="danger">{error}</Notice>}
        {built ? (
          <>
            <Notice>Review the automation below, then save it to make it live.</Notice>
            <DetailList
              items={[
                { label: 'Name', value: built.extension.name },
                { label: 'Runs on', value: trigger && trigger !== 'ads.review' ? trigger : 'Schedule' },
                {
                  label: 'Type',
                  value: built.extension.tier === 'declarative' ? 'Rule graph' : 'Custom worker',
                },
              ]}
            />
            {built.notes && (
              <div>
                <p className="font-medium">What it does</p>
                <p className="whitespace-pre-line">{built.notes}</p>
              </div>
            )}
          </>
        ) : (
          <>
            <p className="text-ink-soft">
              Describe the ads automation you want in plain language. It will read your store's live data
              (margin, stock, campaign performance, active promotions) and manage your {platform.adsName} on
              its own — every action passes the same safety screening as the ready-made rules.
            </p>
            <TextareaField
              form={form}
              name="description"
              label="Automation"
              hideLabel
              rows={4}
              disabled={isBusy}
              placeholder={platform.automationExample}
            />
          </>
        )}
      </div>
    </DraftDialog>
  )
}
