import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Client, StreamableHTTPClientTransport } from '@modelcontextprotocol/client';
import { Client as FormerClient } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport as FormerTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { sample, stringMatching } from 'fast-check';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { findTestPort } from '#service/findTestPort.ts';
import { openNewFile } from './harness/open-file.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { patience, soon } from './harness/patience.ts';
import { shareApplication } from './harness/share-application.ts';

interface Schema {
  readonly $ref?: string;
  readonly $defs?: Readonly<Record<string, Schema>>;
  readonly definitions?: Readonly<Record<string, Schema>>;
  readonly type?: string | readonly string[];
  readonly enum?: readonly unknown[];
  readonly anyOf?: readonly Schema[];
  readonly items?: Schema;
  readonly minItems?: number;
  readonly minimum?: number;
  readonly maximum?: number;
  readonly pattern?: string;
  readonly properties?: Readonly<Record<string, Schema>>;
  readonly required?: readonly string[];
}

interface Agent {
  listTools(): Promise<{ tools: { name: string; inputSchema: unknown }[] }>;
  callTool(call: { name: string; arguments: Record<string, unknown> }): Promise<Record<string, unknown>>;
  close(): Promise<void>;
}

const identity = { name: 'agent', version: '1' };
const patient = { timeout: patience };
const connectors = {
  async present(address: URL): Promise<Agent> {
    const client = new Client(identity);
    await client.connect(new StreamableHTTPClientTransport(address));
    const callTool: Agent['callTool'] = (call) => client.callTool(call, patient);
    return { listTools: () => client.listTools(), callTool, close: () => client.close() };
  },
  async former(address: URL): Promise<Agent> {
    const client = new FormerClient(identity);
    await client.connect(new FormerTransport(address) as never);
    const callTool: Agent['callTool'] = (call) => client.callTool(call, undefined, patient);
    return { listTools: () => client.listTools(), callTool, close: () => client.close() };
  },
};

/** Most texts name something, and maps look for it. */
const names = ['Norway', 'Peru', 'Chile', 'Kenya', 'Spain', 'Japan', 'India', 'Egypt', 'Cuba', 'Iceland', 'Nepal'];
let texts = 0;

const days = ['2026-12-30', '2026-12-30 to 2026-12-31'];

/** A value that a schema allows, with or without what may be left out. */
function valueFor(schema: Schema, isWhole: boolean, { $defs, definitions = $defs }: Schema = schema): unknown {
  const { $ref, anyOf, pattern, items = {}, minItems = 0, properties = {}, required = [] } = schema;
  const [type] = [schema.type].flat();
  const valueIn = (part: Schema = {}, isPartWhole = isWhole) => valueFor(part, isPartWhole, { definitions: definitions ?? {} });
  // A definition may contain itself, so only its required parts are filled.
  if ($ref) return valueIn(definitions?.[$ref.split('/').at(-1) ?? ''], false);
  if (schema.enum) return schema.enum[0];
  if (anyOf?.[0]) return valueIn(anyOf[0]);
  if (pattern) return days.find((day) => new RegExp(pattern).test(day)) ?? sample(stringMatching(new RegExp(pattern)), 1)[0];
  if (type === 'string') return names[texts++ % names.length];
  if (type === 'number' || type === 'integer') return Math.max(schema.minimum ?? 0, Math.min(40, schema.maximum ?? 40));
  if (type === 'boolean') return isWhole;
  if (type === 'array') return Array.from({ length: Math.max(minItems, isWhole ? 1 : 0) }, () => valueIn(items));
  const fields = isWhole ? Object.keys(properties) : required;
  return Object.fromEntries(fields.map((name) => [name, valueIn(properties[name])]));
}

/** An agent may call thirty times in a minute: only tests that need no more calls together share an application. */
const ports = [await findTestPort(), await findTestPort()] as const;

async function start(port: number = ports[0]) {
  const app = await shareApplication({ settings: { QZ_AGENT_PORT: String(port) } });
  return { app, address: (editor: string) => new URL(`http://localhost:${port}/${editor}`) };
}

/** Calls a tool, and does so again when it is told to: there are more tools than calls allowed in a minute. */
async function call(agent: Agent, name: string, given: Record<string, unknown> = {}): Promise<{ isError: boolean; text: string }> {
  try {
    const { isError = false, content } = await agent.callTool({ name, arguments: given });
    return { isError: Boolean(isError), text: String(Object((content as unknown[])[0]).text) };
  } catch (error) {
    const [, seconds] = /Try again in (\d+) seconds/.exec(String(error)) ?? [];
    if (!seconds) throw error;
    await wait(Number(seconds) * 1000);
    return call(agent, name, given);
  }
}

const cidsOn = (page: Page) => page.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ cid }) => cid));

/** The answers of tools that need not draw anything: a search, messages between nobody, and a wireframe without widgets. */
const others: Readonly<Record<string, RegExp>> = {
  search_board: /^\{"ok":/,
  render_sequence_diagram: /No link leads/,
  render_wireframe: /button \(140x40\)/,
};

/** A simulation whose formulas fit its ids. */
const simulation = {
  title: 'Shops',
  about: 'Guests of two shops',
  unit: 'month',
  steps: 12,
  knobs: [{ id: 'growth', label: 'Growth', value: 0.1, min: 0, max: 0.5, shown: 'percent' }],
  quantities: [{ id: 'guests', label: 'Guests', start: '100', next: 'guests * (1 + growth)', shown: 'integer' }],
  results: [{ id: 'half', label: 'Half', formula: 'guests / 2', shown: 'integer' }],
  cards: [
    { type: 'metric', title: 'Guests', shows: ['guests'], places: [] },
    { type: 'mappoints', title: 'Shops', shows: ['guests', 'half'], places: ['Oslo', 'Lima'] },
  ],
};

/** What one part of these says has to fit the others. */
const fitting: Readonly<Record<string, Record<string, unknown>>> = {
  render_simulation: simulation,
  render_storyboard: {
    title: 'Kite',
    characters: [{ name: 'Ida', looks: 'Red hair' }],
    scenes: [{ name: 'Beach', looks: 'Grey' }],
    frames: [{ title: 'Gone', shows: 'Ida looks up', character: 'Ida', scene: 'Beach' }],
  },
  render_knowledge_graph: {
    topics: [1, 2].map((id) => ({ id, topic: `Topic ${id}`, weight: 4 })),
    links: [{ from: 1, relationship: 'leads to', to: 2 }],
  },
};

test('the places of a simulation are found, and an agent hears which formula cannot be read', async () => {
  const { app, address } = await start();
  const { editor } = await openProject(app);
  const agent = await connectors.present(address('lattico'));
  // The service reads the names of all places when it is first asked for one; a window does not wait for long.
  await soon(async () => {
    expect(await call(agent, 'render_simulation', simulation)).toMatchObject({ isError: false });
    const points = await editor.evaluate(() => {
      const drawn = qz_main.editorController?.page?.childComponents.data.at(-1);
      return JSON.parse(decodeURIComponent(Reflect.get(drawn ?? {}, 'simulatorData'))).spec.views[1].points;
    });
    expect(points).toMatchObject([
      { label: 'Oslo', lat: expect.closeTo(59.9, 0), lng: expect.closeTo(10.7, 0) },
      { label: 'Lima', lat: expect.closeTo(-12, 0) },
    ]);
  });
  const wrong = { ...simulation, results: [{ ...simulation.results[0], formula: 'visitors / 2' }] };
  expect((await call(agent, 'render_simulation', wrong)).text).toContain("The formula of 'half': Unknown name 'visitors'");
});

test('in a file of this machine a screen is drawn without a service, and one without a name does not ask for it then', async () => {
  const { app, address } = await start();
  const first = await app.page('signin');
  const editor = await openNewFile(app, join(app.profileFolder, 'plan.wire'));
  const screen = { html: '<h1>Sign in</h1><button>Go</button>', device: 'mobile' };
  const draw = async () =>
    expect(await call(await connectors.present(address('lattico')), 'render_screen', screen)).toMatchObject({ isError: false });
  await draw();
  await editor.getByText('Sign in').waitFor();
  await editor.close();

  await app.ask(first, 'openWindow', 'editor.html?new=wire');
  const unnamed = await app.page('editor');
  await unnamed.waitForFunction(() => qz_main.editorController?.pageloaded);
  // A window that asked would get this name.
  const asked = join(app.profileFolder, 'asked.wire');
  await app.answer('showSaveDialog', asked);
  await draw();
  await unnamed.evaluate(() => qz_main.editorController?.saving);
  expect(existsSync(asked)).toBe(false);
});

/** An editor takes thirty calls a minute. So what a whiteboard has too is tried there in another application than what only it has. */
test.each([
  [
    'the present client calls all tools of a wireframe, and both call what only a whiteboard has',
    ports[1],
    'present',
    ['present', 'former'],
  ],
  ['the former client calls all tools of a wireframe, and the present one the same on a whiteboard', ports[0], 'former', ['present']],
] as const)('%s: each draws what one undo takes back', async (_, port, first, onBoard) => {
  const { app, address } = await start(port);
  const { editor: wireframe, user, project } = await openProject(app);
  const wrong: string[] = [];
  const callAll = async (editor: string, window: Page, version: keyof typeof connectors, isWanted: (name: string) => boolean) => {
    const agent = await connectors[version](address(editor));
    const tools = (await agent.listTools()).tools.filter(({ name }) => isWanted(name));
    expect(await cidsOn(window)).toEqual([]);
    for (const { name, inputSchema } of tools) {
      const before = await cidsOn(window);
      const given = fitting[name] ?? (valueFor(inputSchema as Schema, version === 'former') as Record<string, unknown>);
      const { isError, text } = await call(agent, name, given);
      const after = await cidsOn(window);
      const drawn = after?.filter((cid) => !before?.includes(cid)) ?? [];
      if (drawn.length > 0) await window.getByRole('button', { name: 'Undo', exact: true }).click();
      await expect.poll(() => cidsOn(window), { message: `${editor} ${name}, undone` }).toEqual(before);
      const isGood = (drawn.length > 0 && !isError) || others[name]?.test(text);
      if (!isGood) wrong.push(`${editor} ${name} ${JSON.stringify(given).slice(0, 400)}: ${text.slice(0, 300)} (${drawn.length} drawn)`);
    }
    await agent.close();
    return tools.map(({ name }) => name);
  };
  const called = await callAll('lattico', wireframe, first, () => true);
  // Left open, it would draw all that comes on the whiteboard.
  await wireframe.close();
  const board = await openEditor(app, user, project, 'mindcove-editorview');
  for (const version of onBoard) await callAll('mindcove', board, version, (name) => called.includes(name) === (first === 'former'));
  expect(wrong).toEqual([]);
});

test('an agent hears why it cannot draw', async () => {
  const { app, address } = await start(ports[1]);
  const { editor } = await openProject(app);
  const agent = await connectors.present(address('lattico'));
  const chart = { chartData: 'Legends,May\\nOslo,3' };
  const drawn = await call(agent, 'render_chart', chart);
  expect(drawn.text).toContain((await cidsOn(editor))?.[0]);
  const found = JSON.parse((await call(agent, 'search_board', { pattern: 'oslo' })).text);
  expect(found).toMatchObject({ ok: true, total: 1, components: [{ cid: (await cidsOn(editor))?.[0], matches: 1 }] });
  expect(JSON.parse((await call(agent, 'search_board')).text)).toMatchObject({ ok: true, total: 1, structure: expect.anything() });
  expect(await call(await connectors.present(address('mindcove')), 'render_chart', chart)).toMatchObject({
    text: 'No whiteboard is open that can be edited. Ask the user to open one in Quazel.',
  });
  const missing = { isError: true, text: 'No wireframe is open that can be edited. Ask the user to open one in Quazel.' };
  await editor.evaluate(() => qz_main.editorController?.takeRole('Reviewer'));
  expect(await call(agent, 'render_chart', chart)).toEqual(missing);
  await editor.close();
  expect(await call(agent, 'render_chart', chart)).toEqual(missing);
});
