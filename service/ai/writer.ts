import type { z } from 'zod';
import type { AnswerData } from '#contract/ai/answers.ts';
import { thingNames, thingOf } from '#contract/ai/things.ts';
import { functionList } from '#contract/powerups/simulator/functions.ts';
import type { Brand } from './brand.ts';
import { dayOf } from './lines.ts';
import type { Asked, Example } from './Model.ts';

/** What a window asks for, besides the words. */
export interface Wanted {
  /** The class of the component, or the `aitype`. */
  readonly asked: string;
  /** What the content of the component is now, when it is to be changed. */
  readonly present?: unknown;
  readonly data: Readonly<Record<string, unknown>>;
  /** The brand that it is to look like. */
  readonly brand?: Brand | undefined;
}

/** Has a model write content of one sort. Its instructions and examples lie beside it, in a `.md` of the same name. */
export interface ContentWriter<Answer = unknown, Reply = Record<string, unknown>> {
  /** Who asks for it: the class of a component, or the `aitype` of a request without one. */
  readonly asked: readonly string[];
  /** It binds the model, and checks what comes back. */
  readonly answers: z.ZodType<Answer>;
  /** What the model reads before the words, where it writes a new one. */
  told?(wanted: Wanted): string;
  /** The fields that the component reads, which are fixed. */
  reply(answer: Answer, wanted: Wanted & Partial<Asked>): Reply;
  /** What takes longer, such as finding pictures for what was written. */
  finish?(reply: Reply): Promise<Reply>;
  /** Those of its examples that fit what is wanted; without it all do. */
  examples?<Shown extends Example>(all: readonly Shown[], wanted: Wanted & Partial<Asked>): readonly Shown[];
  /** How present content is changed. Without it the kind is only written anew. */
  readonly changes?: Changing<Answer, Reply> | undefined;
}

export type Changing<Answer, Reply = Record<string, unknown>> =
  /** As the model itself would have written it: it then writes all of it again, changed. */
  | {
      readonly as: 'whole';
      read(present: unknown, wanted: Wanted): Answer;
      /** Leaves out what has one of these names. */
      without?(answer: Answer, names: ReadonlySet<string>): Answer;
    }
  /** As lines, of which the model names those that change. What it does not name stays untouched. */
  | {
      readonly as: 'lines';
      read(present: unknown): Lines;
      /** What lines can say besides, where the present ones may not show it. */
      hint?(present: unknown): string;
      /** The user's words with the names of the lines that they speak of otherwise, as "the title". */
      named?(present: unknown, words: string): string;
      /** What the user's own words alone say, without a model. */
      known?(present: unknown, words: string): Reply | undefined;
      /** `words` are the user's own. */
      write(changed: Lines, present: unknown, words?: string): Reply;
    };

export interface Lines {
  readonly title: string;
  readonly lines: readonly Line[];
}

export interface Line {
  readonly text: string;
  /** What it says to who makes something else of it, without the form that a change needs. */
  readonly plain?: string;
  /** What the line stands for; a new one has nothing. */
  readonly of?: unknown;
  /** In a tree: what follows with a higher one stands below it. */
  readonly level?: number;
  /** The model has put it elsewhere. */
  readonly hasMoved?: boolean;
}

/** Writes for components, whose fields have one spelling. */
export const writer = <Answer>(described: ContentWriter<Answer, AnswerData>): ContentWriter => described as unknown as ContentWriter;

/** Writes for a tool of the window, which reads fields of its own. */
export const toolWriter = <Answer>(described: ContentWriter<Answer>): ContentWriter => described as unknown as ContentWriter;

/** Each by its name, with the words that users have for it. */
const thingList = thingNames.map((name) => `${name} (${thingOf(name).means ?? thingOf(name).label.toLowerCase()})`).join(', ');

export interface Instructions {
  readonly instructions: string;
  readonly examples: readonly (Example & { readonly change: string | undefined })[];
}

/**
 * A quoted paragraph holds what was asked, the code after it the answer; a sentence between them says what changes. Before the first
 * stand the instructions. `{{today}}`, `{{today+3}}`, `{{days}}`, the next two weeks by their names, `{{months}}`, the next six, and
 * `{{first}}` and `{{last}}`, the ends of the next one, become dates. `{{functions}}` are those of a simulation, `{{things}}` all that can
 * be made.
 */
export function readInstructions(markdown: string, now: Date): Instructions {
  const dayAfter = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 12);
  const named = (date: Date) => `${date.toLocaleDateString('en', { weekday: 'long' })} ${dayOf(date)}`;
  const dayOfMonth = (months: number, day: number) => new Date(now.getFullYear(), now.getMonth() + months, day, 12);
  const [firstOf, lastOf] = [(months: number) => dayOfMonth(months, 1), (months: number) => dayOfMonth(months + 1, 0)];
  const month = (months: number) => firstOf(months).toLocaleDateString('en', { month: 'long' });
  const filled = markdown
    .replaceAll('{{first}}', dayOf(firstOf(1)))
    .replaceAll('{{last}}', dayOf(lastOf(1)))
    .replaceAll('{{functions}}', () => functionList)
    .replaceAll('{{things}}', () => thingList)
    .replaceAll('{{months}}', () =>
      Array.from({ length: 6 }, (_, months) => `${month(months)} ${dayOf(firstOf(months))} to ${dayOf(lastOf(months))}`).join(', '),
    )
    .replaceAll(/\{\{today(?:\+(\d+))?\}\}/g, (_, days = 0) => dayOf(dayAfter(Number(days))))
    .replaceAll('{{days}}', () => Array.from({ length: 14 }, (_, days) => named(dayAfter(days))).join(', '));
  const example = /^((?:>.*\n)+)\n(?:(\w.*)\n\n)?```json\n([\s\S]*?)\n```/gm;
  const examples = Array.from(filled.matchAll(example), ([, quoted = '', change, answer = '']) => {
    const asked = quoted.replaceAll(/^> ?/gm, '').trim();
    const [, content, words = asked] = /^<content>\n([\s\S]*)\n<\/content>\n+([\s\S]*)$/.exec(asked) ?? [];
    return { words, content, change, answer: JSON.parse(answer) as unknown };
  });
  const [instructions = ''] = filled.split(/^>/m);
  return { instructions: instructions.trim(), examples };
}
