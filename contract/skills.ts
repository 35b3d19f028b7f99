/** The groups under which the library lists skills, by what they make. */
export const skillCategories = {
  diagrams: 'Diagrams',
  planning: 'Planning',
  workshops: 'Workshops',
  screens: 'Screens and design',
  writing: 'Writing',
  data: 'Data and maps',
  general: 'For everything',
} as const;

export type SkillCategory = keyof typeof skillCategories;

/** What a skill makes. The AI answers other requests too, so "anything" is always there. */
export interface OutputType {
  readonly label: string;
  /** The class of the component that it becomes, if that is always the same. */
  readonly comp?: string;
  /** Whatever has its content from this. */
  readonly comps: readonly string[];
  readonly category: SkillCategory;
  /** What it takes of a brand kit. */
  readonly brandUse: readonly ('colours' | 'fonts' | 'logo')[];
}

export const anything = 'anything';
export const anyLabel = 'Any (AI decides)';

/** The skills that everybody finds, those of the user's teams, and the user's own. */
export const skillTabs = ['public', 'team', 'mine'] as const;
export type SkillTab = (typeof skillTabs)[number];

/** The settings of a skill, which travel as JSON. A prompt box keeps more in them. */
export interface SkillSettings {
  /** What a prompt box calls the skill. */
  readonly text?: string;
  /** The instructions that it adds to a request. */
  readonly systemPrompt?: string;
  readonly placeholderText?: string;
  /** A key of the output types. */
  readonly outputType?: string;
  /** One that reads is about components that the user attaches. */
  readonly skillType?: 'write' | 'read';
}

/** The longest instructions of a skill, in characters: they go along with every request. */
export const longestSkillInstructions = 40_000;

/** The folders of uploaded icons, by the field that marks them. */
export const skillIconFolders = { recipeicon: 'recipes', skillicon: 'skills' } as const;

/** The largest icon of a skill, in bytes. */
export const largestSkillIcon = 2 * 1024 * 1024;
