/*
 * Plays Figma, Notion and Zeplin on one local server, told apart by the start of the path. Each
 * request checks the token, builds the whole table of `answers` and picks one by its path. Since
 * `state` is read at each request, a test can change the token or the suffix while the server
 * runs, and so have a token refused or all items renamed. The adapters reach the server once
 * `settings` are in the environment.
 */
import { text } from 'node:stream/consumers';
import type { GetProjectFilesResponse, GetTeamProjectsResponse } from '@figma/rest-api-spec';
import type { DataSourceObjectResponse, PageObjectResponse, RichTextItemResponse } from '@notionhq/client';
import { startTestServer } from '../../startTestServer.ts';
import type { ZeplinRecord } from './zeplin.ts';

/** Starts stand-ins for the three tools on this machine, for tests. They take `state.token`, and end every name with `state.suffix`. */
export async function startTestTools() {
  const state = { token: 'secret-token', suffix: '' };
  const { url, close } = await startTestServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://localhost');
    const isFigma = pathname.startsWith('/figma');
    const token = isFigma ? request.headers['x-figma-token'] : request.headers.authorization?.replace('Bearer ', '');
    const answer = answers(state.suffix, searchParams, await text(request))[pathname];
    // The token is checked before the path, so a wrong one never gives 404. Figma refuses with
    // 403, and the word "token" in the body is what lets `askTool` tell this from a missing right;
    // the others refuse with 401.
    const [status, body] = token !== state.token ? [isFigma ? 403 : 401, { err: 'Invalid token' }] : [answer ? 200 : 404, answer ?? {}];
    response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
  });
  // The adapters read these variables at each request, so they can be set after the modules are
  // loaded.
  const settings = { QZ_FIGMA_API: `${url}/figma`, QZ_NOTION_API: `${url}/notion`, QZ_ZEPLIN_API: `${url}/zeplin` };
  return { state, settings, close };
}

function answers(suffix: string, query: URLSearchParams, body: string): Record<string, unknown> {
  const team = (name: string, id: string): GetTeamProjectsResponse => ({ name, projects: [{ id, name: `${name} work` }] });
  // The suffix goes into the name but not into the key: "Login screen" keeps the key "Loginscreen"
  // when it is renamed, and a refresh still finds it.
  const files = (...names: string[]): GetProjectFilesResponse => ({
    name: 'Work',
    files: names.map((name) => ({ key: name.replace(' ', ''), name: name + suffix, last_modified: '2026-01-01T00:00:00Z' })),
  });

  const title = (name: string) => [{ plain_text: name + suffix }] as RichTextItemResponse[];
  const page = (id: string, name: string, parent: PageObjectResponse['parent']) =>
    ({
      object: 'page',
      id,
      parent,
      properties: { Name: { id: 'title', type: 'title', title: title(name) } },
    }) satisfies Partial<PageObjectResponse>;
  const handbook = page('1-2-3-4-5', 'Handbook', { type: 'workspace', workspace: true });
  // The data source and its database have different ids, "source" and "tasks". An item must carry
  // the second, as that is the one that pages name as their parent.
  const tasks = {
    object: 'data_source',
    id: 'source',
    title: title('Tasks'),
    parent: { type: 'database_id', database_id: 'tasks' },
    database_parent: { type: 'page_id', page_id: handbook.id },
  } satisfies Partial<DataSourceObjectResponse>;
  const task = page('task', 'Hire', { type: 'data_source_id', data_source_id: 'source', database_id: 'tasks' });
  // The task comes before its database, and the page above both only in the second answer. The
  // tree must still be Handbook, Tasks, Hire. The cursor "second" comes back in the body of the
  // next search.
  const search = body.includes('second') ? { results: [handbook], next_cursor: null } : { results: [task, tasks], next_cursor: 'second' };

  const record = (id: string): ZeplinRecord => ({ id, name: id + suffix, image: { thumbnails: { medium: `http://localhost/${id}.png` } } });
  // One more than three full answers of 100, so that the last of four requests brings a single
  // screen.
  const screens = Array.from({ length: 301 }, (_, index) => record(`Screen${index}`));
  // Somebody has told the whole story of one.
  const told = { ...record('Told'), description: 'Once upon a time '.repeat(5000), number: 7 };
  // Without an offset in the query this is 0.
  const offset = Number(query.get('offset'));

  // The query is not part of the key. What is not here answers 404, such as any screen but Screen0
  // when it is asked for alone.
  return {
    '/figma/v1/teams/11/projects': team('Product', '1'),
    '/figma/v1/teams/22/projects': team('Brand', '2'),
    '/figma/v1/projects/1/files': files('Dashboard', 'Login screen'),
    '/figma/v1/projects/2/files': files('Logo'),
    '/notion/v1/users/me': { object: 'user' },
    '/notion/v1/search': search,
    '/notion/v1/pages/1-2-3-4-5': handbook,
    '/zeplin/v1/users/me': { id: 'me' },
    '/zeplin/v1/organizations': [record('Studio')],
    '/zeplin/v1/projects': query.get('workspace') === 'personal' ? [] : [record('Shop')],
    '/zeplin/v1/projects/Shop/screens': screens.slice(offset, offset + Number(query.get('limit'))),
    '/zeplin/v1/projects/Shop/screens/Screen0': screens[0],
    '/zeplin/v1/styleguides': [record('Colours'), told],
    '/zeplin/v1/styleguides/Told': told,
  };
}
