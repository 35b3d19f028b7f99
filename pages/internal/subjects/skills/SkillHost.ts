import type { Skill } from './skill.ts';

/** The wish for a new skill, in the user's words. */
export interface DraftWish {
  readonly prompt: string;
  readonly outputType: string;
  readonly skillType: Skill['skillType'];
  /** Several to choose from. */
  readonly isRandom: boolean;
}

/** A skill that the AI has written, and that nobody has saved yet. */
export interface SkillDraft {
  readonly name?: string;
  readonly description?: string;
  readonly systemPrompt?: string;
  readonly placeholderText?: string;
  readonly tags?: string;
  readonly titleIcon?: string;
  readonly skillType?: Skill['skillType'];
}

/** A recently used skill, as it is remembered. */
export interface RecentSkill {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly skillType: Skill['skillType'];
  readonly titleIcon: string;
}

/** A tab that shows something else than skills. It is a visit: the library opens there only when that was asked for. */
export interface OtherTab {
  readonly label: string;
  readonly searchLabel: string;
  /** What is sought there. */
  readonly typed: string;
  /** The library opens with it. */
  readonly isFirst: boolean;
  /** Takes the place of the whole library while it is there, such as a form. */
  readonly pane: { draw(): unknown; foot(): unknown } | undefined;
  /** The user has turned to the tab. */
  show(library: { redraw(): void; close(): void }): void;
  search(typed: string): void;
  draw(): unknown;
  foot(): unknown;
  /** The user wants to leave the pane for what was there before it. */
  back(): unknown;
  /** Whether the user gives up what they have entered, if anything. */
  mayLeave(): boolean | Promise<boolean>;
  /** What the user would lose, as a sentence; empty for nothing. */
  loss(): string;
  /** Puts it into the drawer when nobody can be asked. */
  aside(): unknown;
  /** The library has closed, by whatever. */
  closed(): void;
}

/** The editor around the library of skills, as far as that uses it. */
export interface SkillHost {
  readonly project: { readonly id: string; readonly company: string } | null;
  /** The cookie that keeps the tab on which the library opens next. */
  readonly tabCookie: string;
  /** The field that marks an uploaded icon. */
  readonly iconMark: 'recipeicon' | 'skillicon';
  /** What a skill makes that does not say it. */
  readonly usualOutput: string;
  /** Skills can be about components that the user attaches; what they make is always the same then. */
  readonly hasReadSkills: boolean;
  /** The last ones of this project, the latest first. */
  readonly recentSkills?: (() => readonly RecentSkill[]) | undefined;
  /** Rejects with what the user should read. */
  writeDrafts(wish: DraftWish, signal: AbortSignal): Promise<readonly SkillDraft[]>;
  /** Offers pictures beside a button. Takes the address of one. */
  pickIcon(anchor: HTMLElement, take: (address: string) => void): unknown;
  /** Saves the folder of an agent skill. Answers how what was saved is called; nothing when the user has not. */
  saveFolder(name: string, text: string): Promise<string | undefined>;
  /** The user has picked this one. */
  readonly applied?: ((skill: RecentSkill) => void) | undefined;
  readonly deleted?: ((id: string) => void) | undefined;
  /** Stands beside the skills. */
  readonly otherTab?: OtherTab | undefined;
}

/** The scope for which the library was opened: only skills that make one of these are listed. */
export interface Scope {
  /** What the user calls it. */
  readonly label: string;
  readonly outputTypes: readonly string[];
}
