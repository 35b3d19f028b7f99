/*
 * Finds the writer for a component or a request, and has a model fill its content. `writeContent`
 * takes one of three ways: it has the content written anew, written whole again with changes, or
 * changed by lines through `changeByLines`. In the last way the schema tries the answer out before
 * it is accepted, so that a `WrongForm` reaches the model as a failed check. All ways put their
 * question together in `requestFor`, and `writeContent` ends each of them with the `finish` step
 * of the writer. `changeByLines` does not run that step itself.
 */
import { basename } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { aboutLineChanges, type LineChange, thingChanges } from '#contract/ai/changes.ts';
import { nothingToChange } from '#contract/ai/nothing-to-change.ts';
import { Refusal } from '../Refusal.ts';
import { modelInstructions, todayInWords } from './instructions.ts';
import { changeLines } from './lines/change-lines.ts';
import { numbered, WrongForm } from './lines/lines.ts';
import type { FillRequest, Model, ModelQuestion } from './model/Model.ts';
import type { Changing, ContentLines, ContentWriter, WantedContent } from './writer.ts';

export { modelInstructions } from './instructions.ts';

/**
 * The modules are loaded eagerly, so the map below is complete at once. A writer joins by being
 * the default export of a file in this folder.
 */
const files = import.meta.glob<ContentWriter>('./writers/*.ts', { eager: true, import: 'default' });

/**
 * The key is the name of the file without its ending: "./writers/chart.ts" becomes "chart".
 * `modelInstructions` is asked by the same name, so renaming a file also changes which
 * instructions are looked up.
 */
export const writers: ReadonlyMap<string, ContentWriter> = new Map(
  Object.entries(files).map(([path, writer]) => [basename(path, '.ts'), writer]),
);

/** The name of the writer that fills such a component, or that answers a request of this `aitype`. */
export const findWriter = (asked: string): string | undefined =>
  [...writers].find(([, writer]) => writer.asked.some((each) => each === asked))?.[0];

export const writerOf = (asked: string): ContentWriter | undefined => writers.get(findWriter(asked) ?? '');

/** What a component of this class holds, as a model reads it that makes something else of it. */
export function contentForModel(asked: string, present: unknown): string {
  const changing = writerOf(asked)?.changes;
  // Content without a writer, without `changes`, or with the way `whole` goes out as plain JSON.
  // Only the way `lines` has a shorter form to offer.
  if (changing?.as !== 'lines') return JSON.stringify(present);
  const { title, lines } = changing.read(present);
  return [title && `Title: ${title}`, ...lines.map(({ text }) => text)].filter(Boolean).join('\n');
}

/** `content` comes beside what is changed, `instructions` beside those of the writer. */
export type ContentRequest = ModelQuestion &
  WantedContent &
  Pick<FillRequest, 'model' | 'pictures' | 'signal' | 'tell'> & { readonly instructions?: string | undefined };

/** Lets the model write new content, or change what is there. Answers the fields that the component reads. */
export async function writeContent(model: Model, name: string, request: ContentRequest): Promise<Record<string, unknown>> {
  const writer = writers.get(name);
  if (!writer) throw new Error(`There is no writer ${name}`);
  const { present } = request;
  // Null counts as no content, just like undefined. A writer without `changes` writes anew even if
  // there is present content.
  const changing = present === undefined || present === null ? undefined : writer.changes;
  if (changing?.as === 'lines') {
    // `problem` is no field of the component, so it is held back from `finish` and put beside what
    // comes out of it.
    const { problem, ...reply } = await changeByLines(model, name, changing, request);
    return { ...(await finished(writer, reply)), ...(problem !== undefined && { problem }) };
  }
  // Stays undefined when the content is written anew. Otherwise the text serves twice: it switches
  // on the rule `wholeAnew`, and goes to the model as the present content.
  const whole = changing && JSON.stringify(changing.read(present, request));
  const rules = [whole && wholeAnew, writer.told?.(request)];
  const answer = await model.fill(writer.answers, await requestFor([name], request, rules, whole));
  return finished(writer, writer.reply(answer, request));
}

const finished = async ({ finish }: ContentWriter, reply: Record<string, unknown>) => (finish ? finish(reply) : reply);

/** One answer names what changes, and that happens as it stands. A `problem` says what cannot be done. */
export async function changeByLines(
  model: Model,
  name: string,
  changing: Extract<Changing<unknown>, { as: 'lines' }>,
  request: ContentRequest,
): Promise<Record<string, unknown>> {
  const { present } = request;
  // Runs several times for one answer: as a trial in the schema, for the result, and for
  // comparisons. Each run reads the lines afresh and gets its own clone of `present`, so that a
  // writer may alter it without spoiling the next run.
  const write = (given: readonly LineChange[], title: string | null) =>
    changing.write(changeLines(changing.read(present), given, title), structuredClone(present));
  const before = changing.read(present);
  // A `WrongForm` becomes an issue of the schema, with its message as the reason. Any other error
  // is no matter of the model's answer and passes through.
  const shape = thingChanges.superRefine(({ changes, title }, { addIssue }) => {
    try {
      write(changes.filter(isDone), title);
      // If a new title makes no difference to an otherwise unchanged reply, the content cannot
      // hold one. A board table ignores the title, so "Budget" is turned down there instead of
      // being lost silently. Repeating the present title is let through.
      if (title && title !== before.title && isDeepStrictEqual(write([], title), write([], null))) throw new WrongForm(noTitle);
    } catch (error) {
      if (!(error instanceof WrongForm)) throw error;
      addIssue({ code: 'custom', message: error.message });
    }
  });
  const rules = [aboutLineChanges, hasLevels(before) && goesAlong, changing.hint?.(present)];
  const told = await requestFor(['changes', name], request, rules, numbered(before));
  const answer = await model.fill(shape, told);
  // Refusals stand among the changes. Their reasons become one text, while the other changes are
  // still carried out.
  const refused = answer.changes.flatMap((change) => (change.do === 'refuse' ? change.reason : [])).join(' ');
  const reply = write(answer.changes.filter(isDone), answer.title);
  // The comparison is with a reply without changes, not with `present`, because a reply has a form
  // of its own. If nothing differs, the reasons of the model are thrown, or the general message
  // where it gave none. If something differs, they travel along as `problem`.
  if (isDeepStrictEqual(reply, write([], null))) throw new Refusal(refused || nothingToChange);
  return { ...reply, ...(refused && { problem: refused }) };
}

const noTitle = 'It has no title beside its lines: "title" has to be null.';
const hasLevels = ({ isText, lines }: ContentLines) => !isText && lines.some(({ text }) => /^[#>] /.test(text));
const goesAlong = 'What stands beneath a heading ("# ") or below a line (with one more ">") goes with it, unless you name it too.';

const isDone = (change: LineChange | { readonly do: 'refuse' }): change is LineChange => change.do !== 'refuse';

const wholeAnew = 'The content is what is there. Answer all of it, with what the user wants changed; everything else stays to the letter.';

/** The user's words go as they are, behind all that they are about. */
async function requestFor(
  names: readonly string[],
  request: ContentRequest,
  rules: readonly (string | false | undefined)[],
  present?: string,
) {
  const { words, signal, pictures, model, tell } = request;
  const told = await Promise.all(names.map(async (name) => (await modelInstructions(name)).instructions));
  // The content of the request gets its own heading only where it stands beside present content.
  // Without present content it goes alone, through the fallback below.
  const content = present && request.content ? `${present}\n\nWhat came with the words of the user:\n${request.content}` : present;
  return {
    words,
    signal,
    tell,
    pictures,
    model,
    content: content ?? request.content,
    instructions: [...told, ...rules, always(), request.instructions].filter(Boolean).join('\n\n'),
  };
}

/**
 * A function and no constant, so that a service that runs for days names the day of each request.
 */
const always = () =>
  `Take over names, numbers and texts as you are given them, do all that the user asks and nothing else, and make up only what is left to you. Write in the language of the user. Today is ${todayInWords()}.`;
