import type { Make, ResultPlace, Trigger } from './record.ts';

/** What an automation can start from. Whoever uses it picks the apps' things and the place for themselves. */
export interface Template {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly scope: 'quazel' | 'team';
  readonly category: string;
  /** The user has saved it for the team, and can delete it. */
  readonly mine?: boolean;
  /** The user who has saved a team's template. */
  readonly by?: string;
  readonly savedAt?: string;
  readonly when: Trigger;
  readonly sourceApp: string | null;
  readonly make: Make;
  readonly in: ResultPlace | null;
  readonly then: { readonly app: string; readonly action: string } | null;
  /** The title of the space for its boards. */
  readonly space?: string;
}

export interface TemplatePage {
  readonly templates: readonly Template[];
  readonly total: number;
  /** How many there are of each category, of each app, and in each tab. */
  readonly cats: readonly { readonly id: string; readonly n: number }[];
  readonly apps: readonly { readonly id: string; readonly name: string; readonly n: number }[];
  readonly counts: { readonly quazel: number; readonly team: number };
}
