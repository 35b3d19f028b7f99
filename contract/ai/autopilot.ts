import { z } from 'zod';
import { longText, text } from '../shapes.ts';
import { name, sentences } from './limits.ts';

// The autopilot works the controls of a board's window for the user. The service decides one step at a time.

/** A position on the board. */
const point = z.object({ x: z.int().min(-100_000).max(100_000), y: z.int().min(-100_000).max(100_000) });

/** What a step can be, as a model that sees these controls and files calls it. */
export function pilotSteps(refs: readonly string[], fields: readonly string[], lists: readonly string[], files: readonly string[]) {
  const one = <Kind extends string>(kind: Kind) => ({ next: sentences, do: z.literal(kind) });
  const oneOf = (texts: readonly string[]) => z.enum(texts as [string, ...string[]]);
  const press = (['click', 'dblclick', 'rightclick', 'hover'] as const).map((kind) => z.object({ ...one(kind), ref: oneOf(refs) }));
  const place = z.union([oneOf(refs), point]);
  return z.union([
    ...(refs.length > 0 ? [...press, z.object({ ...one('drag'), from: place, to: place })] : []),
    ...(fields.length > 0 ? [z.object({ ...one('type'), ref: oneOf(fields), text: z.string().max(1000), enter: z.boolean() })] : []),
    ...(lists.length > 0 ? [z.object({ ...one('select'), ref: oneOf(lists), option: name })] : []),
    ...(files.length > 0 && refs.length > 0 ? [z.object({ ...one('upload'), ref: oneOf(refs), file: oneOf(files) })] : []),
    z.object({ ...one('key'), keys: z.string().min(1).max(30) }),
    z.object({ ...one('click_board'), ...point.shape }),
    z.object({ ...one('draw'), points: z.array(point).min(2).max(40) }),
    z.object({ ...one('scroll'), to: z.enum(['up', 'down', 'left', 'right']) }),
    z.object({ ...one('find'), text: name }),
    z.object({ ...one('generate'), prompt: sentences }),
    z.object({ ...one('ask'), question: sentences, options: z.array(name).max(6) }),
    z.object({ ...one('wait') }),
    z.object({ ...one('done') }),
    z.object({ ...one('give_up'), summary: sentences }),
  ]);
}

/** One step, as the service has decided it. */
export type PilotAction = z.output<ReturnType<typeof pilotSteps>>;
export type Doing<Kind extends PilotAction['do']> = Extract<PilotAction, { do: Kind }>;

/** What can be worked now: a control of the window, or something that lies on the board. */
const seen = z.object({
  ref: z.string().regex(/^[a-z]\d{1,6}$/),
  /** "field" takes text and "list" has options; all can be pressed. */
  takes: z.enum(['press', 'text', 'option']),
  /** The part of the window that it belongs to. */
  region: text,
  /** What it is called. */
  name: text,
  /** What it is and how it stands, in a few words. */
  says: text,
});
export type SeenThing = z.output<typeof seen>;

const next = z.object({
  op: z.literal('next'),
  runId: text,
  goal: longText,
  /** What the goal is about: the place where the user has pointed, or what was selected. */
  focus: longText,
  /** What was done so far, with what came of it. */
  done: z.array(longText).max(20),
  /** What the user has said meanwhile. */
  note: longText,
  /** Files that the user has given along, by name. */
  files: z.array(text).max(20),
  /** Earlier goals in this window, with how they ended. */
  earlier: z.array(longText).max(5),
  /** The most likely ones first. */
  things: z.array(seen).max(400),
  modeltype: text.optional(),
});
export type PilotView = z.output<typeof next>;

/** What a window sends for its autopilot. `end` ends what is still being decided. */
export const pilotCall = z.discriminatedUnion('op', [next, z.object({ op: z.literal('end'), runId: text })]);
export type PilotCall = z.output<typeof pilotCall>;

export type PilotReply = { readonly ok: true; readonly action: PilotAction } | { readonly ok: false; readonly error: string };
