import { z } from 'zod';
import { countValues, isPlainData, mostValues } from './plain-data.ts';
import { longestWords } from './records/ProjectRecord.ts';
import type { Credentials } from './records/UserRecord.ts';

// A shape gives the type of a value and its check. Only the service checks: the others import such files with `import type`.

/** A name, a title, an address. */
export const text = z.string().max(2000);
/** XML, JSON, a message: only the size of a request limits it. */
export const longText = z.string();
/** Safe as a name in a path. */
export const id = z.string().regex(/^[\w-]{1,64}$/);
export const flag = z.boolean();
export const count = z.int().nonnegative();
export const email = z.string().max(254);
const tooLong = 'The message is too long.';
/** What somebody has written, if anything. */
export const words = z.string().max(longestWords, tooLong);
/** A comment that has only words. */
export const comment = z.string().trim().min(1, 'Message cannot be empty').max(longestWords, tooLong);

/** A text that holds JSON of this shape; it stays a text. */
export const jsonOf = (shape: z.ZodType) =>
  longText.refine((json) => {
    if (countValues(json) > mostValues) return false;
    try {
      const value = JSON.parse(json);
      return isPlainData(value) && shape.safeParse(value).success;
    } catch {
      return false;
    }
  });

/** The project that a call is about: the service finds this very shape among the arguments, and checks the right on it. */
export const projectId = z.string().max(64);
/** The workspace that a call is about: the service checks the right on it. */
export const spaceId = z.string().max(64);

/** A value that belongs to the call, and that the service never reads. */
export const unread = <Value>() => z.custom<Value>().transform(() => undefined);
/** The user record among the arguments proves nothing: the transport says who calls. */
export const user = unread<Credentials>();
/** The service knows whose a project is. */
export const company = unread<string | null>();

/** One argument of a call under its name, as in `{ title: text }`. */
export type Argument = Record<string, z.ZodType>;

export interface Call<Arguments extends Argument[] = Argument[], Result = unknown> {
  takes: Arguments;
  /** Only its type exists. */
  result?: Result;
}

/** Describes a call of a manager by its arguments, in their order. */
export const call = <Arguments extends Argument[]>(...takes: Arguments) => ({
  answers: <Result = void>(): Call<Arguments, Result> => ({ takes }),
});

/** The calls of a manager as a page makes them. */
export type Calls<Described extends Record<string, Call>> = {
  [Name in keyof Described]: Described[Name] extends Call<infer Arguments, infer Result>
    ? (...values: ValuesOf<Arguments>) => Promise<Result>
    : never;
};

/** The checked arguments of a call by their names. */
export type Named<Arguments> = Arguments extends [infer First, ...infer Rest]
  ? { [Name in keyof First]: z.output<First[Name]> } & Named<Rest>
  : unknown;

type ValuesOf<Arguments> = Arguments extends [infer First, ...infer Rest]
  ? [undefined, []] extends [z.input<First[keyof First]>, ValuesOf<Rest>]
    ? [z.input<First[keyof First]>?, ...ValuesOf<Rest>]
    : [z.input<First[keyof First]>, ...ValuesOf<Rest>]
  : [];
