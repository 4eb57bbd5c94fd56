/*
 * Shows the marketing help topics as an accordion, one item for each topic. A topic's body is
 * plain text: it is split into lines, blank ones are dropped, and `renderLine` turns each of the
 * rest into a bullet or a paragraph.
 */
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { MARKETING_GUIDANCE_TOPICS } from './marketing-guidance-topics'

/**
 * It has no global flag, so `test` keeps no position between lines.
 */
const BULLET = /^\s*•\s*/

/**
 * The text itself is the key, so two identical lines in one topic would clash. The bullet is drawn
 * separately and hidden from screen readers.
 */
const renderLine = (line: string) =>
  BULLET.test(line) ? (
    <p key={line} className="flex gap-2">
      <span aria-hidden="true">•</span>
      {line.replace(BULLET, '')}
    </p>
  ) : (
    <p key={line}>{line}</p>
  )

export function MarketingGuidancePanel() {
  return (
    <div className="flex max-w-3xl flex-col gap-4">
      <p className="text-pretty text-ink-soft text-sm">
        How Marketing works — terminology and step-by-step guidance for campaigns, promotions, and how they
        differ from dynamic pricing. Tap a topic to expand it.
      </p>
      <Accordion className="rounded-xl border border-line bg-surface px-4">
        {MARKETING_GUIDANCE_TOPICS.map(({ id, title, body }) => (
          <AccordionItem key={id} name="marketing-guidance">
            <AccordionTrigger>{title}</AccordionTrigger>
            <AccordionContent>
              <div className="flex flex-col gap-2">
                {body
                  .split('\n')
                  .filter((line) => line.trim())
                  .map(renderLine)}
              </div>
            </AccordionContent>
          </AccordionItem>
        ))}
      </Accordion>
    </div>
  )
}
