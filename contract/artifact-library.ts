/** What an application of the library is for: its value, its label, its icon, and what one finds there. */
export const artifactCategories = [
  { v: 'games', l: 'Games', i: 'triangle-square-circle', d: 'Quizzes, draws and small games for a break' },
  { v: 'meetings', l: 'Meetings', i: 'users', d: 'Timers, check-ins and who speaks next' },
  { v: 'decisions', l: 'Decisions', i: 'check', d: 'Votes, ranks and choices' },
  { v: 'planning', l: 'Planning', i: 'calendar', d: 'Estimates, calculators and plans' },
  { v: 'learning', l: 'Learning', i: 'books', d: 'Explanations that one can play with' },
  { v: 'media', l: 'Media', i: 'photo', d: 'Pictures, videos and sounds' },
  { v: 'general', l: 'Everything else', i: 'apps', d: 'All that fits nowhere else' },
] as const;

export type ArtifactCategory = (typeof artifactCategories)[number]['v'];

export const artifactScopes = { team: 'Your team', public: 'Everybody' } as const;
export type ArtifactScope = keyof typeof artifactScopes;

/** An application of the library, as one user sees it. */
export interface ArtifactEntry {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly tags: readonly string[];
  readonly category: string;
  readonly scope: ArtifactScope;
  /** The user who asks may change and delete it. */
  readonly canEdit: boolean;
  /** The id of the published copy, which all boards load. */
  readonly version: string;
  readonly token: string;
  readonly entry: string;
  readonly hasData: boolean;
  readonly uses3d: boolean;
  readonly width: number;
  readonly height: number;
  /** Empty without a picture. */
  readonly thumbnailUrl: string;
  readonly largeThumbnailUrl: string;
}

/** The ids of the applications that come with the service. */
export const imageEditorId = 'art_image-editor';
export const crewdeckId = 'art_crewdeck';
