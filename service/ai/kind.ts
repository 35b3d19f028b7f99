import type { z } from 'zod';
import { dayOf } from './lines.ts';
import type { Example } from './Model.ts';

/** What a window asks for, besides the words. */
export interface Wanted {
  /** The class of the component, or the `aitype`. */
  readonly asked: string;
  /** What the content of the component is now, when it is to be changed. */
  readonly present?: unknown;
  readonly data: Readonly<Record<string, unknown>>;
}

/** A kind of content that a model writes. Its instructions and examples lie beside it, in a `.md` of the same name. */
export interface Kind<Answer = unknown> {
  /** Who asks for it: the class of a component, or the `aitype` of a request without one. */
  readonly asked: readonly string[];
  /** It binds the model, and checks what comes back. */
  readonly answers: z.ZodType<Answer>;
  /** The fields that the component reads, which are fixed. */
  reply(answer: Answer, wanted: Wanted): Record<string, unknown>;
  /** How present content is changed. Without it the kind is only written anew. */
  readonly changes?: Changing<Answer> | undefined;
}

export type Changing<Answer> =
  /** As the model itself would have written it: it then writes all of it again, changed. */
  | { readonly as: 'whole'; read(present: unknown, wanted: Wanted): Answer }
  /** As lines, of which the model names those that change. What it does not name stays untouched. */
  | { readonly as: 'lines'; read(present: unknown): Lines; write(changed: Lines, present: unknown): Record<string, unknown> };

export interface Lines {
  readonly title: string;
  readonly lines: readonly Line[];
}

export interface Line {
  readonly text: string;
  /** What the line stands for; a new one has nothing. */
  readonly of?: unknown;
}

export const kind = <Answer>(described: Kind<Answer>): Kind => described as unknown as Kind;

export interface Instructions {
  readonly instructions: string;
  readonly examples: readonly Example[];
}

/**
 * A quoted paragraph holds what was asked, the code after it the answer. Before the first stand the instructions. `{{today}}`,
 * `{{today+3}}` and `{{days}}`, the next two weeks by their names, become dates.
 */
export function readInstructions(markdown: string, now: Date): Instructions {
  const dayAfter = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 12);
  const named = (date: Date) => `${date.toLocaleDateString('en', { weekday: 'long' })} ${dayOf(date)}`;
  const filled = markdown
    .replaceAll(/\{\{today(?:\+(\d+))?\}\}/g, (_, days = 0) => dayOf(dayAfter(Number(days))))
    .replaceAll('{{days}}', () => Array.from({ length: 14 }, (_, days) => named(dayAfter(days))).join(', '));
  const example = /^((?:>.*\n)+)\s*```json\n([\s\S]*?)\n```/gm;
  const examples = Array.from(filled.matchAll(example), ([, quoted = '', answer = '']) => {
    const asked = quoted.replaceAll(/^> ?/gm, '').trim();
    const [, content, words = asked] = /^<content>\n([\s\S]*)\n<\/content>\n+([\s\S]*)$/.exec(asked) ?? [];
    return { words, content, answer: JSON.parse(answer) as unknown };
  });
  const [instructions = ''] = filled.split(/^>/m);
  return { instructions: instructions.trim(), examples };
}
