/** What a map can begin with. The maps load with the first one that somebody takes. */
export const journeyTemplateNames = {
  purchase: { label: 'An online purchase', icon: 'shopping-cart' },
  firstday: { label: 'A first day at work', icon: 'id-badge-2' },
  doctor: { label: 'A visit to the doctor', icon: 'stethoscope' },
  holiday: { label: 'A holiday', icon: 'beach' },
  support: { label: 'A call for support', icon: 'headset' },
  moving: { label: 'Moving house', icon: 'truck' },
} as const;

export type TemplateName = keyof typeof journeyTemplateNames;

export const templateList = Object.entries(journeyTemplateNames) as [TemplateName, (typeof journeyTemplateNames)[TemplateName]][];
