/*
 * Shows three assurances in one band, each an icon with a title and a sentence. The first and last
 * sentences can be set by the caller, and the middle one is the same everywhere.
 */
import { Check, Globe, ShieldCheck } from 'lucide-react'

/** The pages word the first and the last caption differently. */
export function TrustStrip({
  data = 'Isolated, never co-mingled with another business.',
  noCode,
}: {
  /**
   * The default applies only when this is undefined; an empty string gives an empty caption.
   */
  data?: string
  noCode: string
}) {
  // Built on each render because two of the texts come from the props. `Icon` has a capital so
  // that JSX takes it as a component and not as an HTML tag.
  const points = [
    { Icon: ShieldCheck, title: 'Your data stays yours', text: data },
    {
      Icon: Globe,
      title: 'Global from day one',
      text: 'Each store has a currency, delivery zones and a tax rate of its own.',
    },
    { Icon: Check, title: 'No code required to start', text: noCode },
  ]
  return (
    <section className="lp-band py-11">
      <div className="lp-container lp-trust lp-stagger">
        {points.map(({ Icon, title, text }) => (
          <div key={title} className="flex gap-4">
            <Icon size={22} strokeWidth={1.6} aria-hidden="true" className="flex-none text-(--lp-blue)" />
            <div>
              <h2 className="lp-h4 mb-1">{title}</h2>
              <p className="lp-small">{text}</p>
            </div>
          </div>
        ))}
      </div>
    </section>
  )
}
