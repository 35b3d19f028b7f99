import { isRecord } from '../plain-data.ts';

/** What a status of a node is called, and the colour of its mark. */
interface Status {
  readonly label: string;
  readonly color: string;
}

/** The texts of a node that its panel offers, each with its label. */
export type TextField = 'role' | 'department' | 'owner' | 'url' | 'note';

/** What is particular to one sort of tree, such as a site map. */
export interface Flavour {
  readonly label: string;
  readonly description: string;
  readonly starterRoot: string;
  /** Three in every flavour: where two people choose one at the same moment, the later takes the place of the earlier, unless that is in use. */
  readonly starterChildren: readonly [string, string, string];
  readonly defaultNodeName: string;
  /** How many leaves a node needs for them to stand under one another, in the whole tree. */
  readonly stackLeaves: number;
  readonly fields: Readonly<Partial<Record<TextField, string>>>;
  readonly statuses: Readonly<Record<string, Status>>;
  readonly hasSections?: boolean;
  /** The nodes show their outline numbers, such as 1.2. */
  readonly isNumbered?: boolean;
  readonly accent: string;
  /** What its nodes are called in a sum. */
  readonly noun: string;
  /** What its exported files are called. */
  readonly fileBase: string;
  readonly fileHint: string;
  readonly pasteHint: string;
  /** The pack whose icons are offered first. */
  readonly iconPack: string;
  /** A large one begins with its lower branches folded. */
  readonly folds: boolean;
}

export const flavours = {
  orgchart: {
    label: 'Organisation chart',
    description: 'Who leads whom, with roles and departments',
    starterRoot: 'Managing director',
    starterChildren: ['Product lead', 'Sales lead', 'Finance lead'],
    defaultNodeName: 'New person',
    stackLeaves: 5,
    fields: { role: 'Role', department: 'Department', note: 'Note' },
    statuses: { open: { label: 'Open position', color: '#b26a00' }, leaving: { label: 'Leaving', color: '#ba242b' } },
    accent: '#1d679c',
    noun: 'people',
    fileBase: 'organisation-chart',
    fileHint: 'A table with names and managers, or an outline: .csv, .tsv, .txt, .md or .xml',
    pasteHint: 'Name, Role, Manager\nAda Byron, Director,\nGrace Okafor, Engineer, Ada Byron',
    iconPack: 'phosphor',
    folds: false,
  },
  wbs: {
    label: 'Work breakdown',
    description: 'A project in its parts, with owners and progress',
    starterRoot: 'Project',
    starterChildren: ['Plan', 'Build', 'Launch'],
    defaultNodeName: 'New task',
    stackLeaves: 4,
    fields: { owner: 'Owner', note: 'Note' },
    statuses: {
      todo: { label: 'To do', color: '#5a635f' },
      doing: { label: 'In progress', color: '#1d679c' },
      done: { label: 'Done', color: '#197037' },
      blocked: { label: 'Blocked', color: '#ba242b' },
    },
    isNumbered: true,
    accent: '#197037',
    noun: 'tasks',
    fileBase: 'work-breakdown',
    fileHint: 'A table with outline codes such as 1.2, or an outline: .csv, .tsv, .txt, .md or .xml',
    pasteHint: 'WBS, Task, Owner\n1, Plan, Ada\n1.1, Interviews, Grace\n2, Build, Lin',
    iconPack: 'default',
    folds: true,
  },
  sitemap: {
    label: 'Site map',
    description: 'The pages of a web site, with their addresses and sections',
    starterRoot: 'Home',
    starterChildren: ['Products', 'About', 'Contact'],
    defaultNodeName: 'New page',
    stackLeaves: 4,
    fields: { url: 'Address', note: 'Note' },
    statuses: {
      draft: { label: 'Draft', color: '#5a635f' },
      review: { label: 'In review', color: '#b26a00' },
      live: { label: 'Live', color: '#197037' },
      outdated: { label: 'Out of date', color: '#ba242b' },
    },
    hasSections: true,
    accent: '#6d4bb8',
    noun: 'pages',
    fileBase: 'site-map',
    fileHint: 'The site map of a web site, a list of addresses or an outline: .xml, .txt, .md, .csv or .tsv',
    pasteHint: 'https://example.com/\nhttps://example.com/products\nhttps://example.com/products/lamps',
    iconPack: 'default',
    folds: true,
  },
} as const satisfies Readonly<Record<string, Flavour>>;

export type FlavourKey = keyof typeof flavours;

export const isFlavour = (key: unknown): key is FlavourKey => typeof key === 'string' && Object.hasOwn(flavours, key);

/** The flavour of a tree that does not name one. */
export const defaultFlavour: FlavourKey = 'sitemap';

/** Stored trees may name one that this version does not know. */
export const flavourOf = (key: unknown): Flavour => flavours[isFlavour(key) ? key : defaultFlavour];

/** The hints for an empty tree, whose flavour follows from what is read. */
export const anyFlavour = {
  fileHint: 'A table, an outline or a site map: .csv, .tsv, .txt, .md or .xml',
  pasteHint: 'Paste a table, an outline or a list of addresses',
};

export const nodeColors: readonly string[] = ['#d8f0e5', '#d6e8f7', '#e6def7', '#fbdcea', '#fde3cf', '#fff0c2', '#e3e8e6', '#1f2925'];

/** What a stored status says; nothing for "none" and for what the flavour does not know. */
export function statusOf(flavour: Flavour, status: string): Status | undefined {
  const known: unknown = Object.hasOwn(flavour.statuses, status) && flavour.statuses[status];
  return isRecord(known) ? (known as unknown as Status) : undefined;
}
