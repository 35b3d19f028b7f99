import { totalmem } from 'node:os';

interface Asked {
  readonly model: string;
  readonly messages: readonly Message[];
  readonly tools?: unknown;
  readonly temperature?: number;
  readonly response_format?: { readonly type: string; readonly json_schema?: { readonly schema: unknown } };
}

interface Message {
  readonly role: string;
  readonly content?: string | readonly { readonly text?: string; readonly image_url?: { readonly url: string } }[] | null;
  readonly tool_calls?: readonly { readonly id: string; readonly function: { readonly name: string; readonly arguments: string } }[];
  readonly tool_call_id?: string;
}

interface Piece {
  readonly error?: string;
  readonly message?: {
    readonly content?: string;
    readonly thinking?: string;
    readonly tool_calls?: readonly { readonly function: { readonly name: string; readonly arguments: object } }[];
  };
  readonly done?: boolean;
  readonly done_reason?: string;
}

/** A model is loaded with no less, in tokens: another size loads it anew, which takes a while. */
const least = 16_384;
/** The tokens that fit on a machine whose memory nobody tells. */
const usual = 32_768;
/** The room that is left for the model's answer, in tokens. */
const answerRoom = 4000;
const pictureTokens = 1500;
/** The rest is for everything else that runs there. */
const shareOfMemory = 0.7;

/**
 * Ollama gives a model 4,096 tokens unless it is asked for more, and drops the beginning of what is longer without a word. Only its own
 * interface can be asked, so this speaks that for a client of chat completions, with as much as a request needs and the machine has.
 */
export class Ollama {
  /** What each model has been loaded with. */
  private readonly held = new Map<string, number>();
  private readonly most = new Map<string, Promise<number>>();

  private constructor(
    private readonly origin: string,
    private readonly headers: Readonly<Record<string, string>>,
  ) {}

  /** Nothing where another server answers at this address. */
  static async at(address: string, key?: string): Promise<Ollama | undefined> {
    const ollama = new Ollama(address.replace(/\/v1$/, ''), key ? { Authorization: `Bearer ${key}` } : {});
    const running = await ollama.ask<{ models?: unknown }>('ps');
    return Array.isArray(running?.models) ? ollama : undefined;
  }

  /** How many tokens a model can hold there: no more than it was made for, and than the memory beside it takes. */
  context(model: string): Promise<number> {
    const known = this.most.get(model) ?? this.measure(model);
    this.most.set(model, known);
    return known;
  }

  /** Answers a request for chat completions. */
  readonly fetch: typeof fetch = async (_address, request) => {
    const asked = JSON.parse(String(request?.body)) as Asked;
    const { model } = asked;
    const needed = tokensFor(asked);
    for (;;) {
      const most = await this.context(model);
      if (needed > most)
        return Response.json({ error: { message: `This exceeds the context length of ${most} tokens.` } }, { status: 400 });
      const size = Math.min(most, Math.max(least, this.held.get(model) ?? 0, 2 ** Math.ceil(Math.log2(needed + answerRoom))));
      const answer = await fetch(`${this.origin}/api/chat`, { ...request, body: JSON.stringify(requestFor(asked, size)) });
      if (answer.ok && answer.body) {
        this.held.set(model, size);
        const events = answer.body.pipeThrough(new TextDecoderStream()).pipeThrough(eventsOfLines()).pipeThrough(new TextEncoderStream());
        return new Response(events, { headers: { 'content-type': 'text/event-stream' } });
      }
      const said = await answer.text();
      if (!/memory/i.test(said) || size <= least / 4) return new Response(said, { status: answer.status });
      this.held.delete(model);
      this.most.set(model, Promise.resolve(size / 2));
    }
  };

  private async measure(model: string): Promise<number> {
    const [shown, listed] = await Promise.all([
      this.ask<{ model_info?: Readonly<Record<string, unknown>> }>('show', { model }),
      this.ask<{ models?: readonly { name?: string; size?: number }[] }>('tags'),
    ]);
    const info = shown?.model_info ?? {};
    const about = (name: string) => Number(info[`${info['general.architecture']}.${name}`]) || 0;
    const made = about('context_length') || usual;
    const perToken = bytesPerToken(about);
    if (!/\/\/(?:127\.|localhost|\[::1\])/.test(this.origin) || !perToken) return Math.min(made, usual);
    const size = listed?.models?.find(({ name }) => name === model || name === `${model}:latest`)?.size ?? 0;
    const fits = (totalmem() * shareOfMemory - size) / perToken;
    return Math.min(made, Math.max(least, 1024 * Math.floor(fits / 1024)));
  }

  private async ask<Answer>(path: string, body?: object): Promise<Answer | undefined> {
    try {
      const request = {
        headers: this.headers,
        signal: AbortSignal.timeout(3000),
        ...(body && { method: 'POST', body: JSON.stringify(body) }),
      };
      const answer = await fetch(`${this.origin}/api/${path}`, request);
      return answer.ok ? ((await answer.json()) as Answer) : undefined;
    } catch {
      return undefined;
    }
  }
}

/** What a model keeps for each token: a key and a value of 2 bytes for each head in each layer. */
function bytesPerToken(about: (name: string) => number): number {
  const heads = about('attention.head_count');
  const usualLength = heads && about('embedding_length') / heads;
  const length = (about('attention.key_length') || usualLength) + (about('attention.value_length') || usualLength);
  return 2 * about('block_count') * (about('attention.head_count_kv') || heads) * length;
}

/** Estimates the tokens of a request, rather too many than too few. */
function tokensFor({ messages, tools, response_format }: Asked): number {
  const pictures = messages.flatMap(({ content }) => (Array.isArray(content) ? content.filter((part) => part.image_url) : []));
  const words = JSON.stringify([messages, tools, response_format], (key, value) => (key === 'image_url' ? undefined : value));
  return Math.ceil(Buffer.byteLength(words) / 3) + pictures.length * pictureTokens;
}

function requestFor({ model, messages, tools, temperature, response_format: form }: Asked, num_ctx: number): object {
  const names = new Map(messages.flatMap(({ tool_calls = [] }) => tool_calls.map((call) => [call.id, call.function.name] as const)));
  return {
    model,
    tools,
    messages: messages.map(({ role, content, tool_calls, tool_call_id }) => {
      const parts = Array.isArray(content) ? content : [{ text: content ?? '' }];
      const images = parts.flatMap(({ image_url }) => image_url?.url.replace(/^data:[^,]*,/, '') ?? []);
      return {
        role,
        content: parts.flatMap(({ text }) => text ?? []).join('\n'),
        ...(images.length > 0 && { images }),
        ...(tool_calls && { tool_calls: tool_calls.map((call) => ({ ...call, function: withInput(call.function) })) }),
        ...(tool_call_id && { tool_call_id, tool_name: names.get(tool_call_id) }),
      };
    }),
    format: form?.json_schema?.schema ?? (form && 'json'),
    options: { num_ctx, temperature },
    // Newer ones then refuse what is too long, where older ones drop its beginning.
    truncate: false,
    shift: false,
  };
}

const withInput = (call: { readonly name: string; readonly arguments: string }) => ({
  ...call,
  arguments: JSON.parse(call.arguments || '{}'),
});

/** Makes each line of an answer an event of chat completions. */
function eventsOfLines(): TransformStream<string, string> {
  let [rest, calls] = ['', 0];
  return new TransformStream({
    transform(text, controller) {
      const lines = (rest + text).split('\n');
      rest = lines.pop() ?? '';
      for (const line of lines.filter((line) => line.trim())) {
        const piece = JSON.parse(line) as Piece;
        controller.enqueue(`data: ${JSON.stringify(eventFor(piece, calls))}\n\n`);
        calls += piece.message?.tool_calls?.length ?? 0;
      }
    },
    flush: (controller) => controller.enqueue('data: [DONE]\n\n'),
  });
}

/** `before` counts the calls that have come earlier. */
function eventFor({ error, message, done, done_reason }: Piece, before: number): object {
  if (error) return { error: { message: error } };
  const calls = message?.tool_calls?.map(({ function: { name, arguments: input } }, index) => {
    const id = crypto.randomUUID();
    return { id, index: before + index, type: 'function', function: { name, arguments: JSON.stringify(input) } };
  });
  const delta = { content: message?.content, reasoning_content: message?.thinking, tool_calls: calls };
  const hasCalls = before > 0 || Boolean(calls?.length);
  const finish_reason = done_reason === 'stop' && hasCalls ? 'tool_calls' : done_reason;
  if (!done) return { choices: [{ delta }] };
  return { choices: [{ delta, finish_reason: finish_reason ?? 'stop' }] };
}
