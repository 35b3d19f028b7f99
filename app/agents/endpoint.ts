/*
 * Routes an agent's HTTP request to the editor named by its path and answers it there. The tool
 * calls in the body are counted first, and a batch that exceeds the editor's limit is refused as a
 * whole before any of it runs. What passes goes to answerCalls, whose call function leads to the
 * board search or to callTool. The limiters live as long as the module, so they count across
 * requests and across agents.
 */
import type { Shell } from '../shell/shell.ts';
import { answerCalls } from './answer-calls.ts';
import { callTool, type Editor } from './call-tool.ts';
import { findEditorWindow, findLatticoEditorWindow } from './find-editor.ts';
import { LATTICO_MCP_REGISTRY } from './lattico-mcp.ts';
import { MINDCOVE_MCP_REGISTRY } from './mindcove-mcp.ts';
import { createDesktopRateLimiter, type RateLimiter } from './rate-limit.ts';
import { searchBoard, searchTool } from './search-board.ts';
import type { ToolRegistry } from './ToolRegistry.ts';

interface Endpoint extends Editor {
  readonly name: string;
  readonly registry: ToolRegistry;
  readonly limiter: RateLimiter;
}

/** The endpoints by their paths. */
const endpoints: Readonly<Record<string, Endpoint>> = {
  '/mindcove': {
    name: 'Quazel Mindcove',
    registry: MINDCOVE_MCP_REGISTRY,
    find: findEditorWindow,
    limiter: createDesktopRateLimiter(),
    missing: 'No whiteboard is open that can be edited. Ask the user to open one in Quazel.',
  },
  '/lattico': {
    name: 'Quazel Lattico',
    registry: LATTICO_MCP_REGISTRY,
    find: findLatticoEditorWindow,
    limiter: createDesktopRateLimiter(),
    missing: 'No wireframe is open that can be edited. Ask the user to open one in Quazel.',
  },
};

/** Answers one request of an agent. Each has a server of its own: there is nothing to remember between two. */
export async function answerAgent(shell: Shell, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  // One slash at the end is dropped, so /mindcove/ finds the same endpoint as /mindcove.
  const endpoint = endpoints[pathname.replace(/\/$/, '')];
  if (!endpoint) return new Response(`There are ${Object.keys(endpoints).join(' and ')}.\n`, { status: 404 });
  // There is nothing that an agent could wait for.
  if (request.method !== 'POST') return new Response(null, { status: 405, headers: { allow: 'POST' } });
  // A body can be read only once: the count reads a copy and leaves the original to answerCalls.
  const calls = await countCalls(request.clone());
  // Requests without a tool call, such as a ping, use up nothing and get no rate headers.
  const { isRefused = false, headers = {} } = calls > 0 ? endpoint.limiter.take(calls) : {};
  if (isRefused) return Response.json(tooMany(headers['Retry-After']), { status: 429, headers });
  const { name, registry, ...editor } = endpoint;
  const response = await answerCalls(request, {
    name,
    instructions,
    tools: [searchTool, ...registry.getToolDefinitions()],
    call: (toolName, args) => {
      if (toolName === searchTool.name) return searchBoard(shell, editor, args);
      const tool = registry.find(toolName);
      return tool && callTool(shell, editor, registry, tool, args);
    },
  });
  for (const [name, value] of Object.entries(headers)) response.headers.set(name, value);
  return response;
}

const instructions =
  'Reads what the user has open in Quazel, and draws on it. Each drawing comes into free room, and one undo takes it back.';

/** Several may come in one request. */
async function countCalls(request: Request): Promise<number> {
  const messages: unknown = await request.json().catch(() => undefined);
  // A single message and a batch both become a flat list: a ping with two calls counts 2. A body
  // that is no JSON counts 0 and is left for the transport to answer.
  return [messages].flat().filter((message) => Object(message).method === 'tools/call').length;
}

const tooMany = (seconds = '') => ({
  jsonrpc: '2.0',
  id: null,
  error: { code: -32000, message: `Too many calls. Try again in ${seconds} seconds.` },
});
