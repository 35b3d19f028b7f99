import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { changes } from '../../contract/ai/changes.ts';
import { type Instructions, type Kind, readInstructions, type Wanted } from './kind.ts';
import { changeLines, numbered } from './lines.ts';
import type { Asked, FillRequest, Model } from './Model.ts';
import type { Settings } from './servers.ts';

const files = import.meta.glob<Kind>('./kinds/*.ts', { eager: true, import: 'default' });
const texts = import.meta.glob<string>('./kinds/*.md', { eager: true, query: '?raw', import: 'default' });

const nameOf = (path: string) => basename(path).replace(/\.\w+$/, '');

export const kinds: ReadonlyMap<string, Kind> = new Map(Object.entries(files).map(([path, kind]) => [nameOf(path), kind]));

/** The name of the kind that fills such a component, or that answers a request of this `aitype`. */
export const findKind = (asked: string): string | undefined => [...kinds].find(([, kind]) => kind.asked.includes(asked))?.[0];

/** Those of the service, or a file of that name in the folder that is set. */
export async function instructionsOf(
  name: string,
  { QZ_AI_PROMPTS: folder }: Settings = process.env,
  now = new Date(),
): Promise<Instructions> {
  const own = folder && (await readFile(join(folder, `${name}.md`), 'utf8').catch(() => undefined));
  return readInstructions(own || (texts[`./kinds/${name}.md`] ?? ''), now);
}

/** `instructions` come beside those of the kind. */
export type KindRequest = Asked & Wanted & Pick<FillRequest, 'model' | 'pictures' | 'signal'> & Partial<Pick<FillRequest, 'instructions'>>;

/** Has the model write content of a kind, or change what is there. Answers the fields that the component reads. */
export async function writeKind(model: Model, name: string, request: KindRequest): Promise<Record<string, unknown>> {
  const kind = kinds.get(name);
  if (!kind) throw new Error(`There is no kind ${name}`);
  const { present, content: about, instructions: wishes, words, signal, pictures } = request;
  const changing = present === undefined || present === null ? undefined : kind.changes;
  const lines = changing?.as === 'lines' ? changing.read(present) : undefined;
  const { instructions, examples } = await instructionsOf(lines ? 'changes' : name);
  const read = lines ? numbered(lines) : changing?.as === 'whole' && JSON.stringify(changing.read(present, request));
  const content = [read, about].filter(Boolean).join('\n\n');
  // Shown a change, a small model copies it where something new is asked for.
  const alike = examples.filter((example) => Boolean(example.content) === Boolean(content) && !hasOtherMarks(example.content, content));
  const asked = {
    ...{ words, content, signal, pictures, model: request.model, examples: alike.length > 0 ? alike : examples },
    instructions: [instructions, wishes].filter(Boolean).join('\n\n'),
  };
  if (!lines || changing?.as !== 'lines') return kind.reply((await model.fill(kind.answers, asked)).answer, request);
  return changing.write(changeLines(lines, (await model.fill(changes, asked)).answer), present);
}

/** Whether an example has headings, ticks or hours where the lines at hand have none: the model would bring them in. */
const hasOtherMarks = (shown = '', content = '') =>
  [/^\d+ # /m, /^\d+ \[/m, /^\d+ .* \d\d:\d\d/m].some((mark) => mark.test(shown) && !mark.test(content));
