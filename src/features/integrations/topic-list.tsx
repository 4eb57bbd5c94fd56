/*
 * Shows reference topics as an accordion and makes a paragraph of every line of a body. A bullet
 * line loses its "•", because the list style draws a marker of its own.
 */
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'

export interface ReferenceTopic {
  id: string
  title: string
  /** A line that starts with "•" is a bullet. */
  body: string
}

export function TopicList({
  topics,
  openAtFirst,
}: {
  topics: readonly ReferenceTopic[]
  /**
   * The topic to unfold at first; without it all start closed.
   */
  openAtFirst?: string
}) {
  // A line's text is also its key, so the lines within one body have to differ.
  return (
    <Accordion>
      {topics.map(({ id, title, body }) => (
        <AccordionItem key={id} name="reference" defaultOpen={id === openAtFirst}>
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
  )
}
