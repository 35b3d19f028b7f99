/*
 * Pins down what agents' tool calls turn into and who may make them. Calls go through the real
 * registries, so each expected value covers a tool's own transform together with the mapping
 * around it. The tidying of diagrams and the check of request headers are called directly, with
 * plain objects in place of a board or a server. The catalogue test alone opens a port, for a
 * small server that first succeeds and then fails.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { LATTICO_MCP_REGISTRY } from './lattico-mcp.ts';
import { MINDCOVE_MCP_REGISTRY, wireframeCatalogFetch } from './mindcove-mcp.ts';
import { sanitizeFlowData } from './sanitize-flow.ts';
import { isFromThisMachine } from './start-agents.ts';

const map = (name: string, args: Record<string, unknown>) => MINDCOVE_MCP_REGISTRY.mapToolToGdata(name, args);
/**
 * Shared by the two layout cases below, which pass it once inside an object as "c" and once as the
 * bare list.
 */
const drawn = [{ t: 'QZ_Note2', x: 0, y: 0, w: 9, h: 9 }];

// The generated fields are JSON text and are compared as strings, so the order of keys in a
// transform matters here. In the chart case the agent sends a backslash and an "n", and the
// expected JSON holds the escape of a real line break. In the sheet case 0 rows become 10 and
// missing columns 5. In the frame case the prompt takes "Other" from the arguments, while the
// layout keeps "Own".
test.each<[what: string, tool: string, args: Record<string, unknown>, data: Record<string, unknown>, envelope?: Record<string, unknown>]>([
  [
    'a chart has real line breaks, and no list of no colours',
    'render_chart',
    { chartData: 'Legends,May\\nOslo,3', chartColors: [] },
    { prompt: 'chart', generatedcharts: '{"data":"Legends,May\\nOslo,3","title":""}' },
    { aitype: 'gencomp', charts: true, comp: 'QZ_VerticalBarChart' },
  ],
  [
    'a sheet takes cells as an object or as its text',
    'render_spreadsheet',
    { rows: 0, cellData: '{"A1":"Oslo"}', formulas: { B1: '=1+1' } },
    {
      prompt: 'spreadsheet',
      generatedtext:
        '{"data":{"A1":"Oslo"},"formulas":{"B1":"=1+1"},"rows":10,"cols":5,"formatting":{},"cellFormats":{},"cellFormatOptions":{}}',
    },
  ],
  [
    'a cell of a journey says its words in one field',
    'render_customer_journey',
    { stageName: 'Visit', sections: [{ items: { a: { text: 'Reads' }, b: { text: 3, copy: 'Buys' } } }] },
    {
      prompt: 'Visit',
      generatedtext: '{"stageName":"Visit","sections":[{"items":{"a":{"text":"Reads","content":"Reads"},"b":{"text":3,"copy":"Buys"}}}]}',
    },
  ],
  [
    'a frame keeps the title of its layout',
    'render_design_frame',
    { title: 'Other', components: { title: 'Own', c: drawn } },
    { prompt: 'Other', generatedui: JSON.stringify({ title: 'Own', c: drawn }), isCompressed: true, initoffset: true, container: true },
    { aitype: 'gendesigner2' },
  ],
  [
    'a list is a layout too',
    'render_whiteboard_frame',
    { title: 'Plan', components: drawn },
    {
      prompt: 'Plan',
      generatedui: JSON.stringify({ title: 'Plan', components: drawn }),
      isCompressed: true,
      initoffset: true,
      container: true,
    },
    { aitype: 'genwhiteboard' },
  ],
  [
    'a video takes whole scenes',
    'render_video',
    { title: 'Fair', scenes: [{ els: [], say: 'Come!' }] },
    { prompt: 'Fair', generateddesign: '{"title":"Fair","scenes":[{"els":[],"say":"Come!"}]}' },
    { aitype: 'gencomp', comp: 'QZ_VideoMaker_ID' },
  ],
])('%s', (_what, tool, args, data, envelope = {}) => {
  // A partial match: a mapped call may carry further fields, in its envelope as in its data,
  // without failing here.
  expect(map(tool, args)).toMatchObject({ ...envelope, data });
});

test('cells that would be missing are refused by name', () => {
  // Four ways to be unreadable: JSON that breaks off, a list in place of an object, a key that
  // names no cell, and a cell that holds an object. The message has to name the argument, so that
  // the agent knows which one to send again.
  for (const cellData of ['{"A1":', '[["Oslo"]]', { Oslo: 1 }, { A1: { text: 'Oslo' } }])
    expect(() => map('render_spreadsheet', { cellData })).toThrow('cellData');
});

test('every tool is listed once, and only those are mapped that carry no HTML', () => {
  for (const registry of [MINDCOVE_MCP_REGISTRY, LATTICO_MCP_REGISTRY]) {
    const names = registry.getToolDefinitions().map(({ name }) => name);
    expect(new Set(names).size).toBe(names.length);
    // Exactly one tool of each registry is marked as a conversion of HTML. A second one, or none,
    // fails here.
    expect(registry.tools.filter(({ clientIsHtmlConversion }) => clientIsHtmlConversion)).toHaveLength(1);
  }
  // Mapping answers undefined here instead of throwing, so a caller has to check for it before it
  // uses the result.
  expect([map('render_wireframelite', { html: '<p>' }), map('render', {})]).toEqual([undefined, undefined]);
  expect(MINDCOVE_MCP_REGISTRY.buildRecipeToToolMap()).toMatchObject({ kanban: 'render_kanban', wireframe: 'render_wireframe' });
});

test('nodes and links are tidied as far as they can be read', () => {
  // Halves go up, so "10.5 -2.5" becomes "11 -2". The width "0.4" rounds to 0 and falls back to
  // 140, but a height of exactly 0 counts as not given and stays. "10,20" has no space, so its
  // second number is missing and becomes 0.
  const nodes = [
    { key: 0, loc: '10.5 -2.5', width: '0.4', height: 0 },
    { key: '2', loc: '10,20', width: 99.5, height: 'tall' },
  ];
  // Keys are compared as text: "0" finds the node 0, and 2 finds the node "2". The empty entry
  // goes, and so does the link to 3, which no node has.
  const links = [null, { from: '0', to: 2 }, { from: 0, to: 3 }];
  expect(sanitizeFlowData({ nodeDataArray: nodes, linkDataArray: links, diagramType: 'flowchart' })).toEqual({
    nodeDataArray: [
      { key: 0, loc: '11 -2', width: 140, height: 0 },
      { key: '2', loc: '10 0', width: 100, height: 60 },
    ],
    linkDataArray: [{ from: '0', to: 2 }],
    diagramType: 'flowchart',
  });
  // The provider is found whatever its case. "empty" holds nothing and goes, which takes the link
  // from "web" to it along. Of the others, one is a repetition, one leads from "db" to itself and
  // one to the section 0 in which "db" lies, so a single link is left.
  const cloud = {
    diagramType: 'AWS',
    nodeDataArray: [{ key: 0, isGroup: true }, { key: 'empty', isGroup: true }, { key: 'db', group: 0 }, { key: 'web' }],
    linkDataArray: [
      ['web', 'db'],
      ['web', 'db'],
      ['db', 'db'],
      ['db', 0],
      ['web', 'empty'],
    ].map(([from, to]) => ({ from, to })),
  };
  expect(sanitizeFlowData(cloud)).toMatchObject({
    nodeDataArray: [{ key: 0 }, { key: 'db' }, { key: 'web' }],
    linkDataArray: [{ from: 'web', to: 'db' }],
  });
  // The null stops the tidying halfway. That is logged and not thrown, and the node before it
  // keeps its rounded place because nodes are changed in place.
  const half = { nodeDataArray: [{ key: 1, loc: '1.6 2' }, null], linkDataArray: [] };
  expect(sanitizeFlowData(half).nodeDataArray[0]).toEqual({ key: 1, loc: '2 2' });
});

test('only programs of this machine get in, and no web page', () => {
  const getIn = [{ host: 'localhost:3001' }, { host: '127.0.0.1:3001' }, { host: '[::1]:3001', origin: 'http://[::1]:3001' }];
  // An origin has to equal the host with its port, so another port of localhost is refused too.
  // "null" is a text that browsers send, not a missing header. A request without a host stays out
  // as well.
  const stayOut = [
    { host: 'rebound.example:3001' },
    { host: 'embed-1.localhost:3001' },
    { host: 'localhost:3001', origin: 'https://example.com' },
    { host: 'localhost:3001', origin: 'http://localhost:8700' },
    { host: 'localhost:3001', origin: 'null' },
    {},
  ];
  expect([getIn.map(isFromThisMachine), stayOut.map(isFromThisMachine)]).toEqual([[true, true, true], stayOut.map(() => false)]);
});

test('without its catalogue an agent is told not to guess', async () => {
  const asked: unknown[] = [];
  // push returns the new length, so the first request gets 200 and each later one 404.
  const server = createServer(({ url }, response) => response.writeHead(asked.push(url) > 1 ? 404 : 200).end('button'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  // The two slashes at the end must not show up in the paths that are asked for.
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}//`;
  // Both paths are in the list, so a catalogue that was fetched once is still asked for again. The
  // failure comes back as a text for the agent and does not throw.
  expect([await wireframeCatalogFetch(origin), await wireframeCatalogFetch(origin), asked]).toEqual([
    'button',
    'The wireframe widget catalog could not be fetched right now (HTTP 404). Call render_wireframe with no nodes again to retry; never guess widget keys.',
    ['/call/api/mcpcatalog/wireframe', '/call/api/mcpcatalog/wireframe'],
  ]);
});
