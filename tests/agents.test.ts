import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Client, StreamableHTTPClientTransport } from '@modelcontextprotocol/client';
import { Client as FormerClient } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport as FormerTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { sample, stringMatching } from 'fast-check';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openEditor, openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

interface Schema {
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
const connectors = {
  async present(address: URL): Promise<Agent> {
    const client = new Client(identity);
    await client.connect(new StreamableHTTPClientTransport(address));
    return client as Agent;
  },
  async former(address: URL): Promise<Agent> {
    const client = new FormerClient(identity);
    await client.connect(new FormerTransport(address) as never);
    return client as unknown as Agent;
  },
};

/** Every text is another, as most of them name something. */
let texts = 0;

/** A value that a schema allows, with or without what may be left out. */
function valueFor(schema: Schema, isWhole: boolean): unknown {
  const { anyOf, pattern, type, items = {}, minItems = 0, properties = {}, required = [] } = schema;
  if (schema.enum) return schema.enum[0];
  if (anyOf?.[0]) return valueFor(anyOf[0], isWhole);
  if (pattern) return sample(stringMatching(new RegExp(pattern)), 1)[0];
  if (type === 'string') return `Text ${++texts}`;
  if (type === 'number' || type === 'integer' || type?.[0] === 'number')
    return Math.max(schema.minimum ?? 0, Math.min(40, schema.maximum ?? 40));
  if (type === 'boolean') return isWhole;
  if (type === 'array') return Array.from({ length: Math.max(minItems, isWhole ? 1 : 0) }, () => valueFor(items, isWhole));
  const names = isWhole ? Object.keys(properties) : required;
  return Object.fromEntries(names.map((name) => [name, valueFor(properties[name] ?? {}, isWhole)]));
}

async function start() {
  const port = await freePort();
  const app = await startApplication({ settings: { QZ_AGENT_PORT: String(port) } });
  return { app, address: (editor: string) => new URL(`http://localhost:${port}/${editor}`) };
}

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

async function call(agent: Agent, name: string, given: Record<string, unknown> = {}) {
  const { isError = false, content } = await agent.callTool({ name, arguments: given });
  return { isError, text: String(Object((content as unknown[])[0]).text) };
}

const cidsOn = (page: Page) => page.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ cid }) => cid));

/** Those that need not draw anything: messages between nobody, and a wireframe without widgets. */
const others: Readonly<Record<string, RegExp>> = { render_sequence_diagram: /No link leads/, render_wireframe: /button \(140x40\)/ };

test.each(['present', 'former'] as const)(
  'the %s client of the protocol calls every tool: each draws what one undo takes back',
  { timeout: 300_000 },
  async (version) => {
    const { app, address } = await start();
    const { editor: wireframe, user, project } = await openProject(app);
    const board = await openEditor(app, user, project, 'mindcove-editorview');
    const wrong: string[] = [];
    for (const [editor, window] of Object.entries({ lattico: wireframe, mindcove: board })) {
      const agent = await connectors[version](address(editor));
      const { tools } = await agent.listTools();
      for (const { name, inputSchema } of tools) {
        const before = await cidsOn(window);
        const given = valueFor(inputSchema as Schema, version === 'former') as Record<string, unknown>;
        const { isError, text } = await call(agent, name, given);
        const after = await cidsOn(window);
        const drawn = after?.filter((cid) => !before?.includes(cid)) ?? [];
        if (drawn.length > 0) await window.getByRole('button', { name: 'Undo', exact: true }).click();
        const left = await cidsOn(window);
        const isGood = JSON.stringify(left) === JSON.stringify(before) && ((drawn.length > 0 && !isError) || others[name]?.test(text));
        if (!isGood)
          wrong.push(
            `${editor} ${name} ${JSON.stringify(given).slice(0, 400)}: ${text.slice(0, 300)} (${drawn.length} drawn, ${left?.length} for ${before?.length} left)`,
          );
      }
      await agent.close();
    }
    expect(wrong).toEqual([]);
  },
);
