import { z } from 'zod';
import type { AssistantReply, AssistantStep } from './assistant.ts';
import type { WorkStep } from './board-work.ts';
import type { AIAnswer } from './requests.ts';
import { servedNames, thingNames } from './things.ts';

// What a board hears from the program that brings the user's own agent to it: JSON texts over a socket of this machine, each named by its
// `t`. Both ends check them, so windows load this file, once they are connected: it imports no other shapes.

/** Numbered anew in each run of the program. */
const id = z.int().nonnegative();
/** Names a turn. */
const turn = z.string().min(1).max(100);
const flag = z.boolean();
const text = z.string();

const agent = z.object({
  /** Artifacts can ask this agent. */
  artifactAi: flag,
  /** An agent, or a model, is there now. */
  hasLocalAgent: flag,
  /** The agent can read files of this machine. */
  hasWorkspace: flag,
  /** A coding agent can be started there. */
  codes: flag.optional(),
  /** What it can write, by classes of components and by `aitype`. */
  writes: z.array(text).max(500),
  /** What the user has started. */
  name: text,
});
export type AgentInfo = z.output<typeof agent>;

/** An answer or a step, as the service would have sent it: the window that shows it reads it with the same care. */
const sent = <Sent>() => z.custom<Sent>((value) => typeof value === 'object' && value !== null);

/** A picture that an agent wants in what it draws. */
const slot = z.object({ id: text, prompt: text, width: z.int(), height: z.int(), ck: text });
export type PictureSlot = z.output<typeof slot>;

/** The files of an application that an agent writes, in letters at most as long as the service stores. */
export const artifactFiles = z.strictObject({
  'index.html': z.string().max(2_000_000).optional().describe('The whole page, with its styles and scripts in it'),
  'data.json': z.string().max(400_000).optional().describe('The first values of what people share, as a JSON object'),
});
export type ArtifactFiles = z.output<typeof artifactFiles>;
/** The version of an application, with the names that its tile has for it. */
const artifactVersion = z.object({ cid: text, artifactToken: text, artifactRev: id, artifactDataRev: id });
export type ArtifactVersion = z.output<typeof artifactVersion>;

const item = z.object({ kind: z.enum(thingNames), title: text, brief: text });

/** Calls of tools. Each is answered by one "result". */
const toolFrames = [
  /** Reads or arranges the board. */
  z.object({ t: z.literal('query'), id, name: text, query: z.looseObject({}) }),
  /** Puts something onto the board. */
  z.object({ t: z.literal('draw'), id, label: text, gdata: z.looseObject({ aitype: text }), isOnline: flag.optional() }),
  z.object({ t: z.literal('plan-pick'), id, boardTitle: text, items: z.array(item).max(20) }),
  /** Has the picked things made together. */
  z.object({ t: z.literal('make'), id, boardTitle: text, items: z.array(item.extend({ withPictures: flag })).min(1) }),
  /** Changes what is there, and adds to it. */
  z.object({ t: z.literal('work'), id, steps: z.custom<readonly WorkStep[]>(Array.isArray) }),
  /** Has something else made of what a component holds. Without `to` the board only says what it can be. */
  z.object({ t: z.literal('convert'), id, cid: text, to: text, words: text }),
  /** Has the service keep an application that the agent has written: a new one, or with `merge` some files of one that is there. */
  z.object({
    t: z.literal('artifact'),
    id,
    merge: flag,
    files: artifactFiles,
    cid: text.optional(),
    /** The tile waits for what is stored, and shows it by itself. */
    version: artifactVersion.optional(),
  }),
  z.object({ t: z.literal('read-artifact'), id, cid: text.optional(), version: artifactVersion.optional() }),
  /** Has the service read a web page: whoever answers says what is wrong with the call. */
  z.object({ t: z.literal('web'), id, op: text, url: text }),
  /** Has the service draw pictures into the library of the project. */
  z.object({ t: z.literal('pictures'), id, slots: z.array(slot).max(10) }),
  z.object({ t: z.literal('read-picture'), id, url: text }),
  /** Has the service make what no agent can, and puts it onto the board. */
  z.object({ t: z.literal('server-gen'), id, label: text, prompt: text, makes: z.enum(servedNames).optional() }),
] as const;
export type ToolFrame = z.output<(typeof toolFrames)[number]>;

/** What the user has picked of a plan, by the positions of its items. With `auto` nobody could be asked. */
export type PlanPick =
  | { readonly items: readonly number[]; readonly itemImages: Readonly<Record<number, boolean>>; readonly withImages: boolean }
  | { readonly cancelled: true }
  | { readonly auto: true };

/** What a coding agent does. */
const codeEvent = z.discriminatedUnion('e', [
  z.object({
    e: z.literal('ready'),
    session: text,
    name: text,
    /** The turn of before goes on, and these requests of it are open. */
    isRunning: flag,
    open: z.array(text),
  }),
  z.object({ e: z.literal('commands'), commands: z.array(z.object({ lead: text, description: text, builtin: flag })) }),
  z.object({ e: z.literal('text'), id: text, add: text }),
  z.object({
    e: z.literal('tool'),
    id: text,
    name: text.optional(),
    summary: text.optional(),
    input: z.record(text, z.unknown()).optional(),
    output: text.optional(),
    ok: flag.nullable().optional(),
  }),
  z.object({
    e: z.literal('ask'),
    reqId: text,
    kind: text,
    tool: text,
    input: z.record(text, z.unknown()),
    summary: text,
    description: text,
  }),
  /** The agent no longer wants to know. */
  z.object({ e: z.literal('unasked'), reqId: text }),
  z.object({ e: z.literal('result'), ok: flag, interrupted: flag, durationMs: z.number(), error: text.optional() }),
  /** Another window has it now. */
  z.object({ e: z.literal('moved') }),
  /** The session has ended, with a reason where nobody asked for that. */
  z.object({ e: z.literal('end'), error: text.optional() }),
]);
export type CodeEvent = z.output<typeof codeEvent>;

export const agentFrame = z.discriminatedUnion('t', [
  /** The program waits until the user has entered the code that it has printed. */
  z.object({ t: z.literal('code') }),
  /** The program proves that it knows the board, or the code of a new one, and wants the same proof of the board. */
  z.object({ t: z.literal('proof'), proof: text, word: text }),
  z.object({ t: z.literal('paired'), agent }),
  /** Too many wrong codes have come. */
  z.object({ t: z.literal('refused') }),
  z.object({ t: z.literal('agent'), agent }),
  ...toolFrames,
  /** The whole answer so far. */
  z.object({ t: z.literal('chat-text'), id: turn, text }),
  z.object({ t: z.literal('chat-step'), id: turn, step: sent<AssistantStep & { phase: 'start' | 'end' }>() }),
  z.object({ t: z.literal('chat-end'), id: turn, ok: flag, reply: sent<AssistantReply>().optional(), error: text.optional() }),
  z.object({
    t: z.literal('generated'),
    id: turn,
    ok: flag,
    error: text.optional(),
    answer: sent<Omit<AIAnswer, 'cmd' | 'reqid'>>().optional(),
    /** Only the service can do this. */
    fallback: flag.optional(),
    /** The program was started anew since, and knows nothing of it. */
    isUnknown: flag.optional(),
  }),
  z.object({ t: z.literal('artifact-answer'), id: turn, answer: text.optional(), error: text.optional() }),
  /** An event of the coding session of a component. */
  z.object({ t: z.literal('coding'), sid: text, event: codeEvent }),
]);
export type AgentFrame = z.output<typeof agentFrame>;
