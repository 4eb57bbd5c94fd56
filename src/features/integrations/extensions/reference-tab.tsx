import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { Notice } from '@/ui/notice'
import { extensionReferenceTopics } from './reference-topics'

export function ReferenceTab() {
  const topics = extensionReferenceTopics(usePlatformDisplayName())
  return (
    <>
      <Notice>
        How Custom Integrations work — what automations and custom providers are, hosted vs your own endpoint,
        and how the safety model keeps your checkout reliable. Tap a topic to expand it.
      </Notice>
      <Accordion>
        {topics.map(({ id, title, body }) => (
          <AccordionItem key={id} name="extension-reference" defaultOpen={id === 'what'}>
            <AccordionTrigger>{title}</AccordionTrigger>
            <AccordionContent>
              <div className="flex max-w-3xl flex-col gap-2">
                {body.split('\n').map((line) => (
                  <p key={line} className={line.startsWith('•') ? 'ml-5 list-item list-disc' : undefined}>
                    {line.replace(/^• */, '')}
                  </p>
                ))}
              </div>
            </AccordionContent>
          </AccordionItem>
        ))}
      </Accordion>
    </>
  )
}
