/*
 * Tests the agents' endpoints through answerAgent with made-up windows, so that protocol, choice
 * of window and drawing run together without a browser. Each such window runs the script it is
 * given against its own main object and notes what was drawn in it. Both tests share the limiters
 * of the endpoints, which live in the module, so added calls must stay within thirty a minute for
 * each editor.
 */
import { expect, test } from 'vitest';
import type { Shell } from '../shell/shell.ts';
import { answerAgent } from './endpoint.ts';

type Main = { IDEAMODE?: boolean; editorController?: { EDITOR?: unknown; use?: unknown } };

/** A window whose page has this main object, or none yet. */
function windowOf(id: string, main?: Main, fields = {}) {
  const drawn: string[] = [];
  // push returns the new length, which is at least 1, so the answer is the object with the ids.
  const use = async () => ({ draw: async ({ aitype }: { aitype: string }) => drawn.push(aitype) && { cids: [id] } });
  const qz_main = main && { ...main, editorController: main.editorController && { ...main.editorController, use } };
  // A probe that reads through a missing qz_main or editorController rejects here, which
  // findWindow takes as no match.
  const evaluate = async (code: string) => new Function('qz_main', `return ${code}`)(qz_main);
  return { id, drawn, evaluate, isClosed: false, isHidden: false, ...fields };
}

const editing = { editorController: { EDITOR: true } };
const windows = [
  windowOf('loading'),
  windowOf('dashboard', {}),
  windowOf('closed', editing, { isClosed: true }),
  windowOf('pictures', editing, { isHidden: true }),
  windowOf('viewer', { editorController: { EDITOR: 'true' } }),
  windowOf('board', { ...editing, IDEAMODE: true }),
  windowOf('wireframe', { ...editing, IDEAMODE: false }),
  windowOf('other board', { ...editing, IDEAMODE: true }),
];

async function ask(editor: string, body: unknown, open: readonly unknown[] = windows) {
  const headers = { 'content-type': 'application/json', accept: 'application/json, text/event-stream' };
  const request = new Request(`http://localhost:3001/${editor}`, { method: 'POST', headers, body: JSON.stringify(body) });
  return answerAgent({ windows: open } as unknown as Shell, request);
}

const message = (method: string, params = {}) => ({ jsonrpc: '2.0', id: 7, method, params });
const chart = message('tools/call', { name: 'render_chart', arguments: { chartData: 'Legends,May\nOslo,3' } });

test('each editor has its own server, which speaks one revision of the protocol', async () => {
  const hello = message('initialize', { protocolVersion: '2025-11-25', capabilities: {}, clientInfo: { name: 'agent', version: '1' } });
  for (const [editor, name] of [
    ['mindcove', 'Quazel Mindcove'],
    ['lattico', 'Quazel Lattico'],
  ] as const)
    expect(await (await ask(editor, hello)).json()).toMatchObject({
      result: { protocolVersion: '2025-03-26', capabilities: { tools: {} }, serverInfo: { name, version: '1.0.0' } },
    });
  expect((await ask('other', hello)).status).toBe(404);
  // A notification gets no reply, so three messages bring two answers.
  expect(
    await (
      await ask('lattico', [message('ping'), { jsonrpc: '2.0', method: 'notifications/initialized' }, { ...message('ping'), id: 8 }])
    ).json(),
  ).toEqual([
    { jsonrpc: '2.0', id: 7, result: {} },
    { jsonrpc: '2.0', id: 8, result: {} },
  ]);
});

test('a call draws in the first window that edits such a board, and in no other', async () => {
  const said = async (editor: string, open?: readonly unknown[]) => (await (await ask(editor, chart, open)).json()).result;
  expect([(await said('mindcove')).content[0].text, (await said('lattico')).content[0].text]).toEqual([
    'It is on the page. Its ids: board',
    'It is on the page. Its ids: wireframe',
  ]);
  // The other board fits too but stays empty, because the search ends at the first match.
  expect(windows.flatMap(({ id, drawn }) => drawn.map(() => id))).toEqual(['board', 'wireframe']);
  // The first six windows end with the board, so there is no wireframe to draw in. That comes back
  // as a result with isError, while the unknown tool below is an error of the protocol.
  expect(await said('lattico', windows.slice(0, 6))).toMatchObject({ isError: true });
  expect(await (await ask('lattico', message('tools/call', { name: 'render_hologram' }))).json()).toMatchObject({
    error: { code: -32602 },
  });
});
