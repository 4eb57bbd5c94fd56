import { useLocation } from 'react-router'

/** An area that the router knows and that has no page yet. */
export default function PageToCome() {
  const name = useLocation().pathname.split('/').filter(Boolean).pop()?.replaceAll('-', ' ') ?? 'This page'
  return (
    <section className="mx-auto max-w-md py-24 text-center">
      <h1 className="text-lg font-semibold first-letter:uppercase">{name}</h1>
      <p className="mt-2 text-ink-soft">This part of the back office isn't available yet.</p>
    </section>
  )
}
