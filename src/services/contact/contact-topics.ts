/** The contact form's topics. A message stores the value as its subject and inquiry type. */
export const CONTACT_INQUIRY_TYPES = [
  {
    label: 'Building on Merovant',
    options: [
      { value: 'marketplace', label: 'Running a marketplace' },
      { value: 'b2b', label: 'Wholesale / B2B' },
      { value: 'agency', label: 'Agency — reselling under my own brand' },
      { value: 'enterprise', label: 'Enterprise / dedicated infrastructure' },
    ],
  },
  {
    label: 'Getting started',
    options: [
      { value: 'sales', label: 'Pricing and plans' },
      { value: 'migration', label: 'Moving from another platform' },
      { value: 'custom-solutions', label: 'Something custom' },
    ],
  },
  {
    label: 'Existing customers',
    options: [
      { value: 'support', label: 'Technical support' },
      { value: 'billing', label: 'Billing and payments' },
      { value: 'security', label: 'Security or privacy' },
    ],
  },
  {
    label: 'Other',
    options: [
      { value: 'partnership', label: 'Partnership or integration' },
      { value: 'press', label: 'Press and media' },
      { value: 'general', label: 'Something else' },
    ],
  },
]

/** A map, since its keys are looked up with whatever the page's address holds. */
export const CONTACT_TYPE_INTROS = new Map([
  [
    'enterprise',
    {
      title: 'Enterprise inquiry',
      description:
        'Great choice. Tell us about your business needs and we’ll prepare a custom onboarding package for you.',
    },
  ],
  [
    'dedicated-db',
    {
      title: 'Dedicated infrastructure add-on',
      description:
        'We’re ready to set up your isolated infrastructure. Share your expected transaction volume and compliance requirements.',
    },
  ],
  [
    'custom-solutions',
    {
      title: 'Custom solutions inquiry',
      description:
        'Looking for something unique? Describe your vision and our team will help verify technical feasibility.',
    },
  ],
])
