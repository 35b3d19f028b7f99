import type { IconName } from '#common/icons.ts';
import type { OutsideTool } from '#contract/records/OutsideItem.ts';

/** A configuration as its form shows it: a token of its own, rows, or both. */
export interface Setup {
  token: string;
  rows: Record<string, string>[];
}

/** An outside tool as the picker needs it. */
export interface PickableTool {
  id: OutsideTool;
  name: string;
  icon: IconName;
  offers: string;
  /** The page at which the user gets a token. */
  help: string;
  /** The start of the addresses of its web application. */
  endpoint: string;
  pathOf(options: Record<string, unknown>): string | undefined;
  hasToken: boolean;
  /** The labels of a row's fields by their names, and what a row stands for. */
  row?: { fields: Record<string, string>; noun: string };
  read(configuration: never): Setup;
  write(setup: Setup): unknown;
  /** What a listing can be of, as far as the configuration says: pairs of id and name. */
  sourcesOf?(setup: Setup): [string, string][];
  sourceLabel: string;
  /** The tool's kinds of items, each with its tab and with what is said when none is ticked. */
  types: Record<string, { label: string; refusal: string }>;
  /** A tree of rows; otherwise tiles in groups. */
  isTree?: boolean;
  /** A search finds whole groups, not single items. */
  searchesGroups?: boolean;
}

export const thirdpartyApps: readonly PickableTool[] = [
  {
    id: 'figma',
    name: 'Figma',
    icon: 'brand-figma',
    offers: 'Files of your teams',
    endpoint: 'https://www.figma.com/file/',
    help: 'Make a personal access token in Figma under Settings, Security. A team’s id is the number in the address of its page.',
    pathOf: ({ key }) => String(key),
    hasToken: true,
    row: { fields: { id: 'Team id' }, noun: 'team' },
    read: ({ authToken, value }: { authToken: string; value: Setup['rows'] }) => ({ token: authToken, rows: value }),
    write: ({ token, rows }) => ({ authToken: token, value: rows }),
    sourcesOf: ({ rows }) => rows.map(({ id = '', name }) => [id, name || id]),
    sourceLabel: 'Team',
    types: { file: { label: 'Files', refusal: 'Select design file to import.' } },
  },
  {
    id: 'notion',
    name: 'Notion',
    icon: 'brand-notion',
    offers: 'Pages and databases',
    endpoint: 'https://www.notion.so/',
    help: 'Make an internal integration for each Notion workspace, and connect it to the pages that it may read.',
    pathOf: ({ id }) => String(id).replaceAll('-', ''),
    hasToken: false,
    row: { fields: { name: 'Workspace name', token: 'Access token' }, noun: 'workspace' },
    read: (rows: Setup['rows']) => ({ token: '', rows }),
    write: ({ rows }) => rows,
    sourcesOf: ({ rows }) => rows.map(({ token = '', name = '' }) => [token, name]),
    sourceLabel: 'Workspace',
    types: { page: { label: 'Pages', refusal: 'Select project to import.' } },
    isTree: true,
  },
  {
    id: 'zeplin',
    name: 'Zeplin',
    icon: 'diamond',
    offers: 'Screens and styleguides',
    endpoint: 'https://app.zeplin.io/',
    help: 'Make a personal access token in Zeplin under Profile, Developer.',
    pathOf: ({ id, importedType, qzParentId }) =>
      ({ project: `project/${qzParentId}/screen/${id}`, styleguide: `styleguide/${id}` })[String(importedType)],
    hasToken: true,
    read: ({ token }: { token: string }) => ({ token, rows: [] }),
    write: ({ token }) => ({ token }),
    sourceLabel: 'Workspace',
    types: {
      project: { label: 'Projects', refusal: 'Select project to import.' },
      styleguide: { label: 'Styleguides', refusal: 'Select styleguide to import.' },
    },
    searchesGroups: true,
  },
];
