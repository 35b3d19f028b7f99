/*
 * Lets an automation read the open issues or pull requests of one GitHub repository; it offers no
 * events and sends nothing. The sign-in takes two steps: the user is sent to GitHub's page with a
 * state and a challenge, and the code that comes back is traded, with the verifier, for a token.
 * That token is the whole sign-in, and each later request carries it. Addresses and client details
 * come from environment variables, with GitHub's public addresses as the usual ones.
 */
import type { Idea } from '#contract/automations/catalogue.ts';
import type { ReadItem } from '../automations/apps.ts';
import { askTool } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { Refusal } from '../Refusal.ts';
import type { AppAdapter } from './AppAdapter.ts';

export interface GitHubSignIn {
  readonly token: string;
}

/** A GitHub repository as a window lists it. */
export interface GitHubRepository {
  /**
   * Owner and name with a slash between them. It serves as the id in the picker and goes into the
   * path of a request.
   */
  readonly fullName: string;
  readonly isPrivate: boolean;
  readonly description: string;
}

interface Issue {
  readonly number: number;
  readonly title: string;
  readonly body?: string | null;
  readonly state: string;
  readonly user?: { readonly login: string } | null;
  readonly created_at: string;
  /**
   * GitHub lists pull requests among the issues, and only those have this field.
   */
  readonly pull_request?: object;
}

/**
 * An empty variable counts as one that is not set. It is read at each call, so a change takes
 * effect without loading this module again.
 */
const setting = (name: string, usual = '') => process.env[`QZ_GITHUB_${name}`] || usual;
const api = 'GitHub REST API 2022-11-28';
/**
 * The items of a query that has no count, the characters kept of each text, and the pages of
 * repositories that are asked for.
 */
const [usual, longestText, mostPages] = [30, 4000, 5];

const ideas: readonly Idea[] = [
  {
    label: 'Who does what',
    sub: 'A card for each piece of work',
    type: 'kanban',
    prompt: 'The work that these issues ask for: a card for each, in columns for how urgent it is.',
  },
  {
    label: 'What people ask for',
    sub: 'The themes, with the most important first',
    type: 'themes',
    prompt: 'The themes of these issues, with what was said about each.',
  },
];

export const github: AppAdapter<GitHubSignIn> = {
  category: 'knowledge',
  app: {
    id: 'github',
    name: 'GitHub',
    item: 'issue',
    items: 'issues',
    events: [],
    queries: [
      { id: 'issues', name: 'Open issues', line: 'The latest of a repository that you pick.', say: 'open issues of {name}' },
      { id: 'pulls', name: 'Open pull requests', line: 'The latest of a repository that you pick.', say: 'open pull requests of {name}' },
    ].map((query) => ({ ...query, isListed: true, pick: 'repositories', api, ideas })),
    actions: [],
    pickers: [{ id: 'repositories', name: 'repository' }],
    guidance: {
      placeholder: 'Ask about a repository on GitHub…',
      tips: ['What do the open issues ask for?', 'A plan for the open issues', 'Which pull requests wait longest?'],
    },
  },

  signIn: async () => {
    throw new Refusal('GitHub has a page of its own to sign in.');
  },

  page: {
    isSetUp: () => setting('CLIENT_ID') !== '',
    address({ state, redirect, challenge }) {
      const fields = { client_id: setting('CLIENT_ID'), redirect_uri: redirect, scope: 'repo', state };
      // GitHub keeps the challenge and later compares it with the verifier that finish sends, so a
      // code is of no use without that verifier.
      const proof = { code_challenge: challenge, code_challenge_method: 'S256' };
      return `${setting('SIGN_IN', 'https://github.com/login/oauth/authorize')}?${new URLSearchParams({ ...fields, ...proof })}`;
    },
    async finish({ code, redirect, verifier }) {
      const secrets = { client_id: setting('CLIENT_ID'), client_secret: setting('CLIENT_SECRET') };
      const address = setting('TOKENS', 'https://github.com/login/oauth/access_token');
      const body = { ...secrets, code, redirect_uri: redirect, code_verifier: verifier };
      // Without this header GitHub answers with form fields instead of JSON.
      const answer = await askTool<{ access_token?: string }>('GitHub', address, { Accept: 'application/json' }, body);
      // GitHub can report a bad or expired code in an answer that is otherwise successful, so the
      // missing token is what tells.
      if (!answer.access_token) throw new Refusal('GitHub has given no access. Try again.');
      return { token: answer.access_token };
    },
  },

  async read(signIn, { read }) {
    // A reading can also have another shape, such as one that reads from its event. Then there is
    // no repository, and it is refused below.
    const query = read && 'query' in read ? read : undefined;
    const repository = query?.value?.id;
    // The name goes into the path of the request as it stands, so its form is checked first.
    if (!repository || !isRepository(repository)) throw new Refusal('Pick a repository to read.');
    const wantsPulls = query.query === 'pulls';
    // One page of 100 is read, and the kinds are parted afterwards. If 80 of the 100 are pull
    // requests, a query for issues gets 20 at most, whatever its count.
    const issues = await ask<Issue[]>(signIn, `repos/${repository}/issues?state=open&per_page=100`);
    return issues
      .filter(({ pull_request }) => (pull_request !== undefined) === wantsPulls)
      .slice(0, query.count ?? usual)
      .map(itemOf);
  },

  // The paths are the keys of the fields that itemOf makes, so the two change together.
  itemFields: async () => [
    { path: 'title', label: 'Title' },
    { path: 'text', label: 'Text' },
    { path: 'from', label: 'From' },
    { path: 'day', label: 'Day' },
  ],

  async pick(signIn, { q }) {
    // An empty search is part of every name, so it lists them all.
    const found = (await repositoriesOf(signIn)).filter(({ fullName }) => fullName.toLowerCase().includes(q.trim().toLowerCase()));
    return found.map(({ fullName }) => ({ id: fullName, name: fullName }));
  },

  send: async () => {
    throw new Refusal('Nothing can be sent to GitHub.');
  },
};

/**
 * One slash with a name on either side. “acme/..” fits the first pattern, as dots are allowed, but
 * the second refuses a part of dots alone, which would lead to another path.
 */
export const isRepository = (name: string): boolean =>
  /^[\w.-]+\/[\w.-]+$/.test(name) && !name.split('/').some((part) => /^\.+$/.test(part));

/** The repositories that the user may read, the latest first. */
export async function repositoriesOf(signIn: GitHubSignIn): Promise<GitHubRepository[]> {
  interface Answer {
    readonly full_name: string;
    readonly private: boolean;
    readonly description?: string | null;
  }
  const all: GitHubRepository[] = [];
  for (let page = 1; page <= mostPages; page++) {
    const found = await ask<Answer[]>(signIn, `user/repos?sort=pushed&per_page=100&page=${page}`);
    for (const { full_name: fullName, private: isPrivate, description } of found)
      all.push({ fullName, isPrivate, description: description ?? '' });
    // A page that is not full is the last one. With 230 repositories the pages bring 100, 100 and
    // 30, and the loop ends after the third; it never asks for more than five.
    if (found.length < 100) break;
  }
  return all;
}

export const loginOf = async (signIn: GitHubSignIn): Promise<string> => (await ask<{ login: string }>(signIn, 'user')).login;

const ask = <Answer>({ token }: GitHubSignIn, path: string): Promise<Answer> =>
  askTool<Answer>('GitHub', `${setting('API', 'https://api.github.com')}/${path}`, {
    Authorization: `Bearer ${token}`,
    Accept: 'application/vnd.github+json',
    'X-GitHub-Api-Version': '2022-11-28',
  });

function itemOf({ number, title, body, user, created_at }: Issue): ReadItem {
  const [day = ''] = created_at.split('T');
  // An issue may have no text, and its user may be null. Both become empty strings, so that all
  // fields are there.
  const fields = { title: `#${number} ${title}`, text: (body ?? '').slice(0, longestText), from: user?.login ?? '', day };
  return { text: `${fields.title}, by ${fields.from} on ${day}\n${fields.text}`, fields };
}
