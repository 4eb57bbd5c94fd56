/** In a body, a line that begins with "•" is a bullet and any other a paragraph. */
export const extensionReferenceTopics = (platform: string) => [
  {
    id: 'what',
    title: 'What are custom integrations?',
    body: `There are two ways to connect something that isn't built in.
• An extension is built on this page, and ${platform} runs it for your store.
• A service of your own runs outside ${platform} and works with your store through the API and webhooks. It needs no setup here.`,
  },
  {
    id: 'two-things',
    title: 'The two things you can build',
    body: `• An automation reacts to a store event after it has happened. It runs in the background and never holds up a sale.
• A custom provider takes over one capability, such as tax or email, once it is switched on and chosen on the Providers tab. Until then the built-in integration stays the default.
A provider tells what is asked of it by event.type:
• Payment, at the till: payment.initialize returns { redirect_url }, and payment.status returns { status, amount }.
• Tax, at the till: tax.quote returns { tax_amount }.
• Email and SMS: email.send and sms.send.
• Marketing: campaign.send, and customer and order events. Sales channel: product events.
• Shipping: shipping.rates, in test runs only.`,
  },
  {
    id: 'advertising',
    title: 'What about advertising?',
    body: `Advertising is an eighth capability, which ${platform} manages. Google Ads and Meta Ads are connected and run in their own sections under Integrations, with the built-in campaign tools.
You don't build an ads provider, but your automations can act on your advertising.`,
  },
  {
    id: 'fields',
    title: 'The fields of a new automation',
    body: `• Name: your own label. It changes nothing about what happens.
• Build with: custom code in JavaScript, or a recipe of condition, notify, http and return steps.
• What it does: an automation, or one of the kinds that run during checkout. An order check blocks an order by returning { approved: false, reason }.
• Run when: the store event that sets an automation off.
• Provides: the capability that it can be chosen for on the Providers tab.
"What it does" is the mechanism, and "Provides" the slot that it can fill. A tax provider, for example, is an automation that provides Tax.`,
  },
  {
    id: 'hosted-remote',
    title: `On ${platform}, or at your own endpoint`,
    body: `• Hosted: ${platform} runs a small handler. It writes to the activity log with ctx.log, makes requests with ctx.fetch(url, { method, headers, body }) and names a stored key with ctx.secret('api_key'). The key itself is put in as the request leaves.
• Your own endpoint: ${platform} posts the event to your HTTPS address, signed like a webhook. Use any language; your keys never leave your systems.`,
  },
  {
    id: 'if-it-fails',
    title: 'If it fails: Continue or Stop',
    body: `The kinds that run during checkout can fail or time out while a shopper waits.
• Continue, the default and our recommendation: the built-in behavior takes over and the sale proceeds.
• Stop: the action is blocked. With an order check, the shopper cannot place the order.`,
  },
  {
    id: 'ai-builder',
    title: 'The AI Builder',
    body: `Describe what you want in plain language. The builder writes a recipe, a hosted function or a setup for your own endpoint, grounded in ${platform}'s real events and fields.
• Read its explanation and the suggested test.
• Open the draft in the editor, save it and test it.
• Refine it without starting over.`,
  },
  {
    id: 'safety',
    title: 'How your store stays safe',
    body: `• A test run uses a sample input and notifies nobody. Requests that your code makes are sent, so test with sandbox keys.
• Every real run is kept in the activity log for 30 days.
• After ten failures in a row an extension is paused. Switching it back on clears that.
• A custom payment's result is checked against the amount due, and a custom shipping rate is never charged unchecked.`,
  },
]
