import type { z } from 'zod';
import type { AnswerData } from '#contract/ai/answers.ts';
import type { ClassOf } from '#contract/ai/things.ts';
import type { Brand } from './layouts/brand.ts';
import type { ModelQuestion } from './model/Model.ts';

/** What a window asks for, besides the words. */
export interface WantedContent {
  /** The class of the component, or the `aitype`. */
  readonly asked: string;
  /** What the content of the component is now, when it is to be changed. */
  readonly present?: unknown;
  readonly data: Readonly<Record<string, unknown>>;
  /** The brand that it is to look like. */
  readonly brand?: Brand | undefined;
}

/** The class of a component, which holds one of the `things`, or an `aitype`. */
export type WrittenFor = ClassOf | `gen${string}`;

/** A writer for one sort of content, which a model fills. */
export interface ContentWriter<Answer = unknown, Reply = Record<string, unknown>> {
  /** The components and requests that the writer answers. */
  readonly asked: readonly WrittenFor[];
  /** The schema of the answer. It binds the model, and checks what comes back. */
  readonly answers: z.ZodType<Answer>;
  /** What the model reads besides, where it writes a new one. */
  told?(wanted: WantedContent): string;
  /** The fields that the component reads, which are fixed. */
  reply(answer: Answer, wanted: WantedContent & Partial<ModelQuestion>): Reply;
  /** What takes longer, such as finding pictures for what was written. */
  finish?(reply: Reply): Promise<Reply>;
  /** How present content is changed. Without it the kind is only written anew. */
  readonly changes?: Changing<Answer, Reply> | undefined;
}

/** The ways in which a writer changes existing content. Both may throw a `WrongForm`: the model then hears why, and answers once more. */
export type Changing<Answer, Reply = Record<string, unknown>> =
  /** The content as the model itself would have written it: it then writes all of it again, changed. */
  | { readonly as: 'whole'; read(present: unknown, wanted: WantedContent): Answer }
  /** The content as lines, of which the model names those that change. What it does not name stays untouched. */
  | {
      readonly as: 'lines';
      read(present: unknown): ContentLines;
      /** What lines can say besides, where the present ones may not show it. */
      hint?(present: unknown): string;
      write(changed: ContentLines, present: unknown): Reply;
    };

export interface ContentLines {
  readonly title: string;
  readonly lines: readonly ContentLine[];
  /** The lines are a text, which has no title, and in which nothing stands below another line. */
  readonly isText?: boolean;
}

export interface ContentLine {
  readonly text: string;
  /** What people call it, where its text begins with something else. */
  readonly name?: string | undefined;
  /** What the line stands for; a new one has nothing. */
  readonly of?: unknown;
  /** The level in a tree: what follows with a higher one stands below it. */
  readonly level?: number;
  /** The model has put it elsewhere. */
  readonly hasMoved?: boolean;
  /** The number of a new line among all that the answer adds, from 1. */
  readonly added?: number;
}

/** The fields without those that are left out or empty. */
export const filledIn = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as { [Name in keyof Fields]?: NonNullable<Fields[Name]> };

/** Writes for components, whose fields have one spelling. */
export const writer = <Answer>(described: ContentWriter<Answer, AnswerData>): ContentWriter => described as unknown as ContentWriter;

/** Writes for a tool of the window, which reads fields of its own. */
export const toolWriter = <Answer>(described: ContentWriter<Answer>): ContentWriter => described as unknown as ContentWriter;
