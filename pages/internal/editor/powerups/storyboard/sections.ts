/** The sections of the settings. */
export const sections = {
  fields: 'Custom fields',
  numbers: 'Frame numbers',
  brand: 'Brand guide',
  features: 'Features',
  characters: 'Characters',
  scenes: 'Scenes',
} as const;

/**
 * Follows the keys of the table above, so a new section extends it.
 */
export type StoryboardSection = keyof typeof sections;
