/*
 * Holds a conversation with tools through a model that can only fill in a form. Each round asks
 * for one answer, yields its text, runs its calls in order and puts their outcomes into the words
 * of the next round. Rounds end when nothing needs a further answer, or after mostToolSteps. The
 * messages of all rounds are gathered on the way and handed over once, in the closing event; if
 * filling the form throws, that event never comes.
 */
import { randomUUID } from 'node:crypto';
import type { ModelMessage, ToolSet } from 'ai';
import { z } from 'zod';
import { shapeInWords } from '../layouts/shape-in-words.ts';
import { type AnsweredExample, type Model, type ModelEvent, mostToolSteps, type TalkRequest } from '../model/Model.ts';

type Tool = ToolSet[string] & { readonly inputSchema: z.ZodType; execute(given: unknown): unknown };

interface Answer {
  readonly say: string;
  readonly calls: readonly { readonly tool: string; readonly input: object }[];
}

/** The same conversation with a model whose server takes no tools: it answers in one form what it says and which tools it calls. */
export async function* talkInShape(model: Pick<Model, 'fill'>, request: TalkRequest): AsyncGenerator<ModelEvent> {
  const { instructions, history, tools = {}, last, signal, model: name } = request;
  const names = Object.keys(tools);
  const form = names.map((tool) => {
    const { description, inputSchema } = tools[tool] as Tool;
    return `- ${tool}: ${description} ${shapeInWords(inputSchema)}`;
  });
  // The input stays loose here, since one form serves all tools. The schema of the tool itself
  // checks it before the call runs.
  const shape: z.ZodType<Answer> = z.object({
    say: z.string(),
    calls: z.array(z.object({ tool: z.enum(names), input: z.looseObject({}) })),
  });
  const question = history.at(-1);
  // The last message is the question itself, so it is left out of the examples.
  const examples: AnsweredExample[] = answersIn(history.slice(0, -1));
  let words = textOf(question);
  const messages: ModelMessage[] = [];
  for (let step = 0; step < mostToolSteps; step++) {
    const answer = await model.fill(shape, {
      instructions: `${instructions}\n\nAnswer in "say" what the user reads, and in "calls" the tools that you call, each with its input:\n${form.join('\n')}`,
      examples,
      words,
      pictures: picturesIn(question),
      signal,
      ...(name && { model: name }),
    });
    if (answer.say) yield { type: 'text', text: answer.say };
    const calls = answer.calls.map((call) => ({ ...call, id: randomUUID() }));
    const told = new Map<string, string>();
    // Stays false when there are no calls, or when each call succeeded and its tool is in last.
    // One other success or any failure makes it true for the whole round.
    let goesOn = false;
    for (const { id, tool, input } of calls) {
      yield { type: 'begins', id, tool };
      try {
        const { inputSchema, execute } = tools[tool] as Tool;
        const { data, error } = inputSchema.safeParse(input);
        if (error) throw new Error(z.prettifyError(error));
        const output = await execute(data);
        yield { type: 'result', id, tool, output };
        told.set(id, String(output));
        goesOn ||= !last?.has(tool);
      } catch (error) {
        // A failed check or call does not end the conversation: the model reads the reason in the
        // next round and can try again.
        const reason = (error as Error).message;
        yield { type: 'failure', id, tool, reason };
        told.set(id, reason);
        goesOn = true;
      }
    }
    // As a model with tools would have said it: the next turn may be that of another one.
    const said = answer.say ? [{ type: 'text', text: answer.say } as const] : [];
    messages.push({
      role: 'assistant',
      content: [...said, ...calls.map(({ id, tool, input }) => ({ type: 'tool-call', toolCallId: id, toolName: tool, input }) as const)],
    });
    const toldBy = (id: string) => ({ type: 'text', value: told.get(id) ?? '' }) as const;
    const results = calls.map(({ id, tool }) => ({ type: 'tool-result', toolCallId: id, toolName: tool, output: toldBy(id) }) as const);
    if (calls.length > 0) messages.push({ role: 'tool', content: results });
    if (!goesOn) break;
    // Must come before words is replaced, because the example pairs this answer with the words
    // that led to it.
    examples.push({ words, answer });
    const answered = calls.map(({ id, tool }) => `${tool}: ${told.get(id)}`);
    words = `Your tools have answered:\n${answered.join('\n')}\n\nGo on, and repeat no call that has worked.`;
  }
  yield { type: 'end', messages };
}

/**
 * Gives an empty string for a missing message, as with an empty history. Parts without text are
 * dropped.
 */
const textOf = ({ content = '' }: Partial<ModelMessage> = {}): string =>
  typeof content === 'string' ? content : content.flatMap((part) => ('text' in part ? part.text : [])).join('\n');

/**
 * Takes only images held as bytes; those given in another form, such as a URL, are left out.
 */
const picturesIn = ({ content }: Partial<ModelMessage> = {}): Uint8Array[] =>
  Array.isArray(content) ? content.flatMap((part) => (part.type === 'image' && part.image instanceof Uint8Array ? part.image : [])) : [];

/** What was said before, in the form in which it would have been answered. */
function answersIn(history: readonly ModelMessage[]): AnsweredExample[] {
  return history.flatMap((message, index): AnsweredExample | [] => {
    if (message.role !== 'user') return [];
    // With user, assistant, tool, assistant, user, the first message finds 4 here, so messages 1
    // to 3 are its reply and the two of the assistant become one answer. After the last user
    // message it is -1, and the reply runs to the end.
    const next = history.findIndex(({ role }, at) => at > index && role === 'user');
    const said = history.slice(index + 1, next < 0 ? undefined : next).filter(({ role }) => role === 'assistant');
    const answer: Answer = { say: said.map(textOf).filter(Boolean).join('\n\n'), calls: said.flatMap(callsIn) };
    return { words: textOf(message), answer };
  });
}

/**
 * Object() turns a missing or null input into an empty object, as the form wants an object.
 */
const callsIn = ({ content }: ModelMessage): Answer['calls'] =>
  Array.isArray(content)
    ? content.flatMap((part) => (part.type === 'tool-call' ? { tool: part.toolName, input: Object(part.input) as object } : []))
    : [];
