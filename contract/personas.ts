/** The shelves of the library: personas for everybody, and those of the user's teams. */
export const personaShelves = ['public', 'team'] as const;
export type PersonaShelf = (typeof personaShelves)[number];

/** What a persona is for. */
export const personaCategories = {
  product: { label: 'Product', text: 'Find out what to build, and in which order' },
  design: { label: 'Design', text: 'Screens, flows, brands and how they feel' },
  research: { label: 'Research', text: 'Learn from people, markets and numbers' },
  engineering: { label: 'Software', text: 'Systems, data, interfaces and their tests' },
  games: { label: 'Games', text: 'Rules, levels, worlds and characters' },
  writing: { label: 'Writing', text: 'Texts, stories and the words on buttons' },
  marketing: { label: 'Marketing', text: 'Launches, campaigns and what they say' },
  business: { label: 'Business', text: 'Models, prices, plans and money' },
  learning: { label: 'Learning', text: 'Courses, lessons and workshops' },
  general: { label: 'Everything else', text: 'Projects, events, and a second opinion' },
} as const;
export type PersonaCategory = keyof typeof personaCategories;

/** A persona of the library. */
export interface PersonaRow {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly category: string;
  readonly builderRole: string;
  readonly systemPrompt: string;
  readonly iconUrl: string;
  /** How its icon is to look. */
  readonly iconStyleGuide: string;
  readonly starterQuestions: readonly string[];
  /** Other words for what it does, by which an idea finds it. */
  readonly matchKeywords: string;
  readonly usageCount: number;
  /** The user who asks may change and delete it. */
  readonly canEdit: boolean;
}

/** A persona as it is written, before the library has it. */
export type PersonaDraft = Omit<PersonaRow, 'id' | 'matchKeywords' | 'usageCount' | 'canEdit'>;

/** What the service says of one that was deleted. */
export const personaGone = 'This Rozuduv Edidori is no longer in the library.';

/** The most personas in one answer. */
export const mostPersonas = 100;
/** The most conversation starters that a persona can have. */
export const mostStarters = 6;
/** The longest prompt of a persona, in characters. */
export const longestPersonaPrompt = 3000;
