/** The kinds of design that the store has, in the order of its menus. */
export const storeCategories = {
  websites: 'Websites',
  webapps: 'Web apps',
  sketchy: 'Sketchy UI',
  mobileapps: 'Mobile apps',
  desktopapps: 'Desktop apps',
  uiflows: 'UI Flows',
  enterprise: 'Enterprise',
  smartwatch: 'Watch',
  other: 'Other',
};

/** The kinds of template that the store has for boards, in the order of its menus. */
export const boardCategories = {
  retro: 'Retrospectives',
  brainstorm: 'Brainstorming',
  planning: 'Planning',
  strategy: 'Strategy',
  research: 'Research',
  meetings: 'Meetings',
};

export const storeOrders = { new: 'Newest', popular: 'Most used', name: 'Name' };

/** The `modeType` of templates for boards, and the order that lists them. */
export const boardMode = 'ideamode';

/** The `modeType` of a pack in the store. */
export const packModes = (isForBoards: boolean): string => `designmode,wiremode,flowmode${isForBoards ? `,${boardMode}` : ''}`;

/** A pack that names no modes is offered in all. */
export const suitsBoards = ({ modeType }: { modeType?: string }): boolean => !modeType || modeType.includes(boardMode);

/** The name of one of `team-templates.ts`'s actions follows it. */
export const teamTemplatesPath = '/call/api/templates/team/';

/** What the id of a team's pack ends in. */
export const teamPackEnding = '___DBPACK';

/** The pictures of a store item; the icon belongs to its pack. */
export const storePictureNames = ['icon', 'thumbnail', 'preview', 'featured'] as const;
export type StorePicture = (typeof storePictureNames)[number];
