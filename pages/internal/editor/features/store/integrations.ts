import type { IconName } from '#common/icons.ts';

export interface Integration {
  readonly name: string;
  readonly description: string;
  readonly category: keyof typeof integrationCategories;
  readonly icon: IconName;
  /** The kind of component that brings it onto a page. */
  readonly kind: string;
}

export const integrationCategories = { content: 'Content', code: 'Code' };

/** The ways in which other services come onto a page. */
export const storeIntegrationsCollection: readonly Integration[] = [
  {
    name: 'Embeds',
    description: 'Videos, maps and documents of other services, live on the page.',
    category: 'content',
    icon: 'world',
    kind: 'QZ_Embed',
  },
  {
    name: 'Link card',
    description: 'The title and picture of any web page, as a card.',
    category: 'content',
    icon: 'link',
    kind: 'QZ_URLComp',
  },
  { name: 'Custom HTML', description: 'Your own markup and styles as a component.', category: 'code', icon: 'code', kind: 'QZ_BYOC' },
];
