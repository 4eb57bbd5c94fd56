/*
 * Shows the contact details beside a panel that holds either the form or the confirmation. The
 * page owns the `sent` flag: the form reports success through `onSent`, and the page then swaps it
 * for `MessageSent`. The confirmation leads back to the home page, by its button or after a wait.
 */
import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { FormSuccess } from '../blocks/form-notices'
import { MailLink } from '../blocks/inline-link'
import { Section } from '../blocks/section'
import { Serif } from '../blocks/serif'
import { SitePage } from '../blocks/site-page'
import { MAILBOXES } from '../frame/mailboxes'
import { Eyebrow } from '../kit/eyebrow'
import { LandingButton } from '../kit/landing-button'
import { TrustStrip } from '../showcase/trust-strip'
import { ContactForm } from './contact-form'

/**
 * Mounted only after sending, so its countdown starts when the confirmation appears and not when
 * the page opens.
 */
function MessageSent() {
  const navigate = useNavigate()
  useEffect(() => {
    // 15 seconds, in milliseconds.
    const timer = setTimeout(() => navigate('/'), 15_000)
    // Cancels the countdown when the visitor leaves earlier. Otherwise the timer would still fire
    // and pull them from the next page to the home page.
    return () => clearTimeout(timer)
  }, [navigate])
  return (
    <FormSuccess title="Message sent">
      <p className="lp-body max-w-sm">
        We’ve received your inquiry and will get back to you shortly — usually within 24 hours.
      </p>
      <LandingButton variant="secondary" to="/">
        Return home
      </LandingButton>
    </FormSuccess>
  )
}

export default function ContactPage() {
  // Goes from false to true once and isn't set back. The swap unmounts the form along with its
  // values, so writing again means opening the page anew.
  const [sent, setSent] = useState(false)
  // The mailbox list is read from `MAILBOXES`: each key is the user that `MailLink` builds the
  // address from, and its value is the text above it.
  return (
    <SitePage label="Contact">
      <Section tight>
        <div className="lp-frame mv-reveal grid rounded-3xl min-[901px]:grid-cols-[minmax(0,1fr)_minmax(0,1.35fr)]">
          <div className="lp-dark flex flex-col gap-5 overflow-hidden p-6 md:p-11">
            <div className="lp-glow lp-glow--bl -z-1" />
            <Eyebrow>Contact</Eyebrow>
            <h1 className="lp-h2">
              Let’s start a <Serif>conversation</Serif>
            </h1>
            <p className="lp-lead">
              Whether you want a demo, have a support question, or need a custom solution, we’re here to help
              you scale.
            </p>
            <dl className="mt-auto grid gap-4 pt-6">
              {Object.entries(MAILBOXES).map(([user, label]) => (
                <div key={user} className="border-(--lp-dark-line) border-t pt-4">
                  <dt className="lp-small">{label}</dt>
                  <dd>
                    <MailLink user={user} />
                  </dd>
                </div>
              ))}
            </dl>
          </div>
          <div className="p-6 md:p-11">
            {sent ? <MessageSent /> : <ContactForm onSent={() => setSent(true)} />}
          </div>
        </div>
      </Section>
      <TrustStrip noCode="Run everything from a visual dashboard; no storefront yet? Describe it and Quarro builds one. Bring developers in when you want." />
    </SitePage>
  )
}
