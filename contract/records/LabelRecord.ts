/** The longest name of a label, in characters. */
export const longestLabelName = 100;

/** How many projects one answer has; the next ones come by the next question. */
export const mostListed = 10_000;

/** The labels that everyone has, each with the field of the listing that counts its projects. */
export const builtInLabels = {
  all: { name: 'All', counter: 'totalProjectsCount' },
  owner: { name: 'Owned by me', counter: 'ownedProjectsCount' },
  shared: { name: 'Shared with me', counter: 'sharedProjectsCount' },
  public: { name: 'Public', counter: 'publicProjectsCount' },
  readonly: { name: 'Locked', counter: 'readonlyProjectsCount' },
  trash: { name: 'In the trash', counter: 'trashProjectsCount' },
} as const;
export type BuiltInLabel = keyof typeof builtInLabels;

export const isBuiltInLabel = (id: string): id is BuiltInLabel => Object.hasOwn(builtInLabels, id);

export interface LabelRecord {
  id: string;
  name: string;
  creator: string;
  clientid: string;
  color: string;
  /** The ids of its projects, each after a comma. */
  projects: string;
  createDate: Date;
  /** How many projects it shows: those in the trash come back with it, and do not count. Older services leave it out. */
  count?: number;
}

export type LabelCounts = Record<(typeof builtInLabels)[BuiltInLabel]['counter'], number>;

export interface LabelListing extends LabelCounts {
  /** The user's own, in their order. */
  labels: LabelRecord[];
}

/** The first comma may be missing. */
export const projectIdsOf = ({ projects }: Pick<LabelRecord, 'projects'>): string[] => projects.split(',').filter(Boolean);

export const projectsText = (ids: string[]): string => ids.map((id) => `,${id}`).join('');
