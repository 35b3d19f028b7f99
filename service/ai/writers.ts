import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import { changesOf, reach, rewritten } from '#contract/ai/changes.ts';
import { name as label, sentence } from '#contract/ai/limits.ts';
import { nothingToChange } from '#contract/ai/nothing-to-change.ts';
import { Refusal } from '../Refusal.ts';
import { linesById, numbered } from './lines.ts';
import { type Asked, type Example, type FillRequest, type Model, smallContext } from './Model.ts';
import { changeInPortions, type LinesAsked } from './portions.ts';
import type { Settings } from './servers.ts';
import { type Changing, type ContentWriter, type Instructions, type Line, type Lines, readInstructions, type Wanted } from './writer.ts';

const files = import.meta.glob<ContentWriter>('./writers/*.ts', { eager: true, import: 'default' });
const texts = import.meta.glob<string>('./{writers,assistant,coding}/*.md', { eager: true, query: '?raw', import: 'default' });

const nameOf = (path: string) => basename(path).replace(/\.\w+$/, '');

export const writers: ReadonlyMap<string, ContentWriter> = new Map(Object.entries(files).map(([path, writer]) => [nameOf(path), writer]));

/** The name of the writer that fills such a component, or that answers a request of this `aitype`. */
export const findWriter = (asked: string): string | undefined => [...writers].find(([, writer]) => writer.asked.includes(asked))?.[0];

/** What a component of this class holds, in the lines that a model reads: ids and colours would lead it astray. */
export function contentOf(asked: string, present: unknown): string {
  const changing = writers.get(findWriter(asked) ?? '')?.changes;
  if (changing?.as !== 'lines') return JSON.stringify(present);
  const { title, lines } = changing.read(present);
  // Marks would come along as they are, and colours as things.
  const told = lines.map(({ text, plain = text }) => plain.replace(/(^\w+| \|) colour: #\w+$/i, '')).filter(Boolean);
  const plain = told.map((text) => text.replace(/^\[ \] /, '').replace(/^\[x\] (.*)/, '$1 (done)'));
  return [`Title: ${title || kindInWords(asked)}`, ...plain].join('\n');
}

/** "Floor plan": a small model takes the first thing for the title of what has none. */
const kindInWords = (asked: string) =>
  asked.startsWith('QZ_')
    ? asked.replace(/^QZ_|\d*(?:_ID)?$/g, '').replace(/(?<=[a-z])[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)
    : '';

/** Those of the service, or a file of that name in the folder that is set. */
export async function instructionsOf(
  name: string,
  { QZ_AI_PROMPTS: folder }: Settings = process.env,
  now = new Date(),
): Promise<Instructions> {
  const own = folder && (await readFile(join(folder, `${name}.md`), 'utf8').catch(() => undefined));
  return readInstructions(
    own || (texts[`./writers/${name}.md`] ?? texts[`./assistant/${name}.md`] ?? texts[`./coding/${name}.md`] ?? ''),
    now,
  );
}

/** `instructions` come beside those of the writer. */
export type ContentRequest = Asked &
  Wanted &
  Pick<FillRequest, 'model' | 'pictures' | 'signal'> &
  Partial<Pick<FillRequest, 'instructions'>> &
  Pick<LinesAsked, 'tell'>;

/** Has the model write content of a writer, or change what is there. Answers the fields that the component reads. */
export async function writeContent(model: Model, name: string, request: ContentRequest): Promise<Record<string, unknown>> {
  const writer = writers.get(name);
  if (!writer) throw new Error(`There is no writer ${name}`);
  const reply = await replyOf(model, name, writer, request);
  return writer.finish ? writer.finish(reply) : reply;
}

async function replyOf(model: Model, name: string, writer: ContentWriter, request: ContentRequest): Promise<Record<string, unknown>> {
  const { present } = request;
  const changing = present === undefined || present === null ? undefined : writer.changes;
  if (changing?.as === 'lines') return changeByLines(model, changing, request);
  const { answer } = changing
    ? await changeWhole(model, name, request, { whole: changing.read(present, request), without: changing.without })
    : await model.fill(writer.answers, await wordsFor(name, { ...request, words: wordsWith(writer.told?.(request), request) }, ''));
  return writer.reply(answer, request);
}

/** A model with a small context is small itself, and minds few lines at once. Another one reads as many letters as it has tokens. */
const roomIn = (context: number) => (context > smallContext ? context : 900);

async function changeByLines(
  model: Model,
  changing: Extract<Changing<unknown>, { as: 'lines' }>,
  given: ContentRequest,
): Promise<Record<string, unknown>> {
  const { present, signal, tell } = given;
  const said = String(given.data.userPrompt ?? given.words);
  const words = changing.named?.(structuredClone(present), said) ?? said;
  const request = { ...given, words: given.words.replace(said, () => words) };
  const known = changing.known?.(structuredClone(present), words);
  if (known) return known;
  const lines = changing.read(present);
  const hint = changing.hint?.(present);
  const write = (changed: Lines) => changing.write(changed, structuredClone(present), words);
  const before = changing.write(lines, structuredClone(present));
  const context = lines.lines.length > 20 ? await model.context(request) : 0;
  const asked = (urge: string): LinesAsked => ({
    words,
    room: roomIn(context),
    tell,
    async ask(all, shown) {
      const told = await wordsFor('changes', request, numbered(all, shown), hint);
      const longest = Math.max(0, ...Array.from(shown, ({ text }: Line) => text.length));
      const ids = shown.size < all.lines.length ? [...linesById(all.lines)].flatMap(([id, line]) => (shown.has(line) ? id : [])) : [];
      const { answer } = await model.fill(changesOf(shown.size, longest, ids), { ...told, instructions: told.instructions + urge });
      return answer;
    },
    async rewrite({ title, lines }) {
      const read = [`Title: ${title}`, ...lines.map(({ text }, index) => `${index + 1} ${text}`)].join('\n');
      const longest = Math.max(...lines.map(({ text }) => text.length));
      const told = await wordsFor('rewriting', request, read);
      const { answer } = await model.fill(rewritten(lines.length, longest), { ...told, instructions: told.instructions + urge });
      const texts = Object.values(answer.lines);
      const changed = lines.map((line, index) => {
        const text = inForm(texts[index] ?? line.text, line.text);
        return text === line.text ? line : { ...line, text };
      });
      return { title: answer.title || title, lines: changed };
    },
    isSmall: () => model.isSmall(request),
    async isAboutAll() {
      const { instructions, examples } = await instructionsOf('reach');
      const { answer } = await model.fill(reach, { instructions, examples, words, signal, model: request.model });
      return answer.wish === 'translate' || answer.wish === 'rewrite all';
    },
  });
  /** Nothing where all would stay as it is. */
  const ask = async (urge = '') => {
    const { changed, left } = await changeInPortions(lines, asked(urge));
    const reply = write(changed);
    if (isDeepStrictEqual(reply, before)) return undefined;
    return left.length > 0 ? { ...reply, problem: lackOf(left, lines.lines.length) } : reply;
  };
  // A small model may write again what is there. Asked once more, it mostly finds what was meant.
  const reply = (await ask()) ?? (await ask(' Answer at least one change that does what the user asks.'));
  if (!reply) throw new Refusal(nothingToChange);
  return reply;
}

/** What stands before the words of a line, as its levels and ticks, is no matter of who writes them anew. */
const inForm = (text: string, before: string) => {
  const form = /^(?:[>#\s]|-+(?=>)|\[.\] )*/;
  return (form.exec(before)?.[0] ?? '') + text.replace(form, '');
};

/** What the user reads where the model has not come through all of a long document. */
function lackOf([first, ...others]: readonly Line[], count: number): string {
  const name = (first?.plain ?? first?.text ?? '')
    .replace(/^[>#\s]+/, '')
    .split(' | ')[0]
    ?.slice(0, 60);
  return `The AI has left ${others.length + 1} of ${count} entries as they were, the first of them “${name}”.`;
}

/** The model says first what changes. A small one that then forgets to leave something out, and only copies, has said what it is. */
async function changeWhole(
  model: Model,
  name: string,
  request: ContentRequest,
  { whole, without = (answer) => answer }: Whole,
): Promise<{ answer: unknown }> {
  const { answers } = writers.get(name) as ContentWriter;
  const asked = await wordsFor(name, request, JSON.stringify(whole), changing);
  const examples = asked.examples.map(({ change, answer, ...example }) => {
    const goes = [...textsIn(example.content)].filter((text) => text && !textsIn(answer).has(text));
    return { ...example, answer: { change: change ?? example.words, goes, result: answer } };
  });
  const older = examples.map(({ answer }) => answer.result);
  type Changed = { readonly goes: readonly string[]; readonly result: unknown };
  const changed = ({ goes, result }: Changed) => {
    // Who has changed the result has done what was asked: a small model then also names here what stays.
    const left = isDeepStrictEqual(result, whole) ? without(result, new Set(goes)) : result;
    return answers.safeParse(left).success ? left : result;
  };
  const isOneOf = (given: Changed, known: readonly unknown[]) => known.some((each) => isDeepStrictEqual(each, changed(given)));
  const shape = z
    .object({ change: sentence, goes: z.array(label).max(40), result: answers })
    .refine((given) => !isOneOf(given, [whole]), 'This result is what was there before. Do what you have said.')
    .refine((given) => !isOneOf(given, older), 'This result belongs to an earlier question. Answer the last one.');
  return { answer: changed((await model.fill(shape, { ...asked, examples })).answer) };
}

const wordsWith = (told: string | undefined, { words }: Asked) => (told ? `${told}\n\n${words}` : words);

interface Whole {
  readonly whole: unknown;
  readonly without: ((answer: unknown, names: ReadonlySet<string>) => unknown) | undefined;
}

const changing = 'Here you change what is there. Say first what changes, then give the result: all that stays, and what is new.';

/** All that stands in quotes in a JSON text or value. */
function textsIn(json: unknown): Set<string> {
  const written = typeof json === 'string' ? json : JSON.stringify(json ?? '');
  return new Set(Array.from(written.matchAll(/"((?:[^"\\]|\\.)*)"/g), ([, text = '']) => text));
}

/** What an answer says, as another component would say it. Names of fields begin small. */
function contentFor({ words, answer }: Example): string {
  const { title = words } = Object(answer) as { title?: string };
  return [`Title: ${title}`, ...[...textsIn(answer)].filter((text) => text !== title && /^\p{Lu}/u.test(text))].join('\n');
}

/** What the model reads: `read` is what is there. `more` goes with the instructions. */
async function wordsFor(name: string, request: ContentRequest, read: string, more = '') {
  const { words, signal, pictures, model } = request;
  const { instructions, examples } = await instructionsOf(name);
  const content = [read, request.content].filter(Boolean).join('\n\n');
  // Shown a change, a small model copies it where something new is asked for.
  const fitting = writers.get(name)?.examples?.(examples, request) ?? examples;
  const alike = fitting.filter((example) => Boolean(example.content) === Boolean(content) && !hasOtherMarks(example.content, content));
  // Where none shows how content is used, a small model would answer with what they hold.
  const showUse = (each: (typeof fitting)[number]) => (each.content ? each : { ...each, words: 'All of this', content: contentFor(each) });
  const shown = content && !read ? fitting.map(showUse) : fitting;
  return {
    words,
    content,
    signal,
    pictures,
    model,
    examples: alike.length > 0 ? nearest(alike, content) : shown,
    instructions: [instructions, more, request.instructions].filter(Boolean).join('\n\n'),
  };
}

/** Forms that lines can have: headings, levels, ticks, hours, ways, arrows, types, colours, sentences, areas, parts, numbers, faces, rows and series. */
const marks = [
  /^\d+ # /m,
  /^\d+ > /m,
  /^\d+ \[/m,
  /^\d+ .* \d\d:\d\d/m,
  /^\d+ .*\(.*: \d+\)/m,
  / -+> /,
  /^\d+ \w+: \w+/m,
  /^\d+ (button|card): /m,
  / colour: #/,
  / \| size: /,
  / \| status: /,
  /^\d+ .* \| .*\.$/m,
  / m²$/m,
  /^\d+ .+ \| /m,
  /^\d+ .* \| -?\d[\d.]*$/m,
  / \| \p{Extended_Pictographic}/u,
  /^\d+ Colours: /m,
  /^\d+ Row: /m,
  /^\d+ Legends \| /m,
];

/** Whether an example has marks that the lines at hand have not: the model would bring them in. */
const hasOtherMarks = (shown = '', content = '') => marks.some((mark) => mark.test(shown) && !mark.test(content));

/** So many examples leave a small model room for the question. Those that are most like it come last. */
const mostExamples = 9;

function nearest<Shown extends Example>(examples: readonly Shown[], content: string): readonly Shown[] {
  if (examples.length <= mostExamples) return examples;
  const own = marks.filter((mark) => mark.test(content));
  const alike = ({ content: shown = '' }: Shown) => own.filter((mark) => mark.test(shown)).length;
  return examples.toSorted((one, other) => alike(one) - alike(other)).slice(-mostExamples);
}
