/*
 * Renders help topics as an accordion and splits each body at its line breaks, one paragraph per
 * line.
 */
import { useId } from 'react'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'

interface ReferenceTopicsProps {
  /**
   * Ids key the topics and lines key the paragraphs, so the lines of one body have to differ.
   */
  topics: readonly { id: string; title: string; body: string }[]
  openId?: string
}

/** Help topics, one open at a time. A line that starts with "•" is a bullet. */
export function ReferenceTopics({ topics, openId }: ReferenceTopicsProps) {
  // The items share this name as their group, and useId keeps two lists on one page apart.
  const name = useId()
  return (
    <Accordion>
      {topics.map(({ id, title, body }) => (
        <AccordionItem key={id} name={name} defaultOpen={id === openId}>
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
