import { text } from 'node:stream/consumers';
import { startTestServer } from '../../startTestServer.ts';

interface Message {
  readonly role: string;
  readonly content: string;
}

export interface OllamaRequest {
  readonly messages: readonly Message[];
  readonly options?: { readonly num_ctx?: number };
  readonly [field: string]: unknown;
}

interface Setting {
  /** What it can do besides writing, as "tools" and "vision". */
  readonly capabilities?: readonly string[];
  /** The largest context in tokens: there is no memory for a larger one, which is refused. */
  readonly memory?: number;
}

/**
 * Starts a test server that behaves as Ollama is documented. It gives a model 4,096 tokens unless it is asked for more, and drops the
 * beginning of what is longer without a word: `read` has what the model still sees. `answer` says what it then says, as its `message`.
 */
export async function startTestOllama(answer: (read: OllamaRequest) => object, { capabilities = ['tools'], memory = 1e6 }: Setting = {}) {
  const [read, asked]: [OllamaRequest[], OllamaRequest[]] = [[], []];
  const { url, close } = await startTestServer(async (request, response) => {
    const send = (status: number, body: object) => response.writeHead(status).end(JSON.stringify(body));
    const given = request.method === 'POST' ? (JSON.parse(await text(request)) as OllamaRequest) : undefined;
    if (request.url === '/v1/models') return send(200, { data: [{ id: 'llama:8b' }] });
    if (request.url === '/api/ps') return send(200, { models: [] });
    if (request.url === '/api/tags') return send(200, { models: [{ name: 'llama:8b', size: 4_900_000_000 }] });
    if (request.url === '/api/show') return send(200, { capabilities: ['completion', ...capabilities], model_info: modelInfo });
    if (!given || !/^\/(?:api\/chat|v1\/chat\/completions)$/.test(request.url ?? '')) return send(404, { error: 'not found' });
    asked.push(given);
    if (given.tools && !capabilities.includes('tools')) return send(400, { error: 'registry/llama:8b does not support tools' });
    const context = (request.url === '/api/chat' && given.options?.num_ctx) || 4096;
    if (context > memory) return send(500, { error: 'model requires more system memory (14.2 GiB) than is available (9.1 GiB)' });
    const seen = { ...given, messages: withoutBeginning(given.messages, context) };
    read.push(seen);
    response.setHeader('content-type', 'application/x-ndjson');
    const message = { role: 'assistant', content: '', ...answer(seen) };
    // A line may come in two pieces.
    const line = `${JSON.stringify({ model: 'llama:8b', message, done: false })}\n`;
    response.write(line.slice(0, 30));
    await new Promise((resolve) => setTimeout(resolve, 5));
    response.write(line.slice(30));
    const end = { message: { role: 'assistant', content: '' }, done: true, done_reason: 'stop', prompt_eval_count: 9, eval_count: 2 };
    return response.end(`${JSON.stringify(end)}\n`);
  });
  return { url: `${url}/v1`, asked, read, close };
}

/** What Ollama tells of a model with 8 billion parameters. */
const modelInfo = {
  'general.architecture': 'llama',
  'llama.block_count': 32,
  'llama.embedding_length': 4096,
  'llama.attention.head_count': 32,
  'llama.attention.head_count_kv': 8,
  'llama.context_length': 131_072,
};

/** The messages that fit into the context, at four letters for a token. The last one stays, as far as it fits itself. */
function withoutBeginning(messages: readonly Message[], context: number): Message[] {
  let left = context * 4;
  const kept: Message[] = [];
  for (const message of messages.toReversed()) {
    if (left <= 0) break;
    kept.unshift({ ...message, content: message.content.slice(-left) });
    left -= message.content.length;
  }
  return kept;
}
