import { type CallToolResult, ProtocolError, Server, WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/server';
import type { Arguments, ToolRegistry } from './ToolRegistry.ts';

/** What an agent reads, and perhaps sees. */
export interface ToolAnswer {
  readonly text: string;
  /** In base64. */
  readonly images: readonly { readonly mime: string; readonly data: string }[];
}

interface Offered {
  readonly name: string;
  /** What agents are told of all tools together. */
  readonly instructions: string;
  readonly tools: ReturnType<ToolRegistry['getToolDefinitions']>;
  /** Answers what an agent reads, and fails with what it reads then. Nothing for a tool that there is not. */
  call(name: string, args: Arguments): Promise<string | ToolAnswer> | undefined;
}

/** What it is told of a drawing, with what that looks like where this can be shown. */
export const withPreview = (text: string, looks?: { readonly note: string; readonly images: ToolAnswer['images'] }): string | ToolAnswer =>
  looks ? { text: `${text}\n\n${looks.note}`, images: looks.images } : text;

/** A screen may hold its pictures. */
const mostBytes = 32 * 1024 * 1024;
const protocolVersion = '2025-03-26';

/** Answers a request of an agent in its protocol. Each has a server of its own: there is nothing to remember between two. */
export async function answerCalls(request: Request, { name, instructions, tools, call }: Offered): Promise<Response> {
  const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true, maxRequestBodySize: mostBytes });
  const server = new Server(
    { name, version: '1.0.0' },
    { capabilities: { tools: {} }, supportedProtocolVersions: [protocolVersion], instructions },
  );
  server.setRequestHandler('tools/list', () => ({ tools: tools as never }));
  server.setRequestHandler('tools/call', async ({ params }): Promise<CallToolResult> => {
    const answer = call(params.name, params.arguments ?? {});
    if (!answer) throw new ProtocolError(-32602, `There is no tool "${params.name}"`);
    try {
      const told = await answer;
      const { text, images } = typeof told === 'string' ? { text: told, images: [] } : told;
      return {
        content: [{ type: 'text', text }, ...images.map(({ mime: mimeType, data }) => ({ type: 'image' as const, mimeType, data }))],
      };
    } catch (error) {
      return { isError: true, content: [{ type: 'text', text: (error as Error).message }] };
    }
  });
  await server.connect(transport);
  return transport.handleRequest(request);
}
