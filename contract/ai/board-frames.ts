import { z } from 'zod';
import { flag, longText, text } from '../shapes.ts';
import { question } from './assistant.ts';
import { codeRequests } from './code-requests.ts';

// What a board tells the program that brings the user's own agent to it. What it hears is in `agent-frames.ts`.

/** Numbered anew in each run of the program. */
const id = z.int().nonnegative();
/** Names a turn. */
const turn = z.string().min(1).max(100);

const boardInfo = {
  projectid: text.nullable(),
  title: text.nullable(),
  /** The window has the keyboard. */
  focused: flag,
  visible: flag,
};

/** Something to be written: what the room of a project would have been sent. */
const generation = z.looseObject({
  cmd: z.enum(['gencompdata', 'aitool']),
  comptype: text.optional(),
  aitype: text.optional(),
  data: z.looseObject({ prompt: longText }),
});
export type Generation = z.output<typeof generation>;

/** What a board sends. */
export const boardFrame = z.discriminatedUnion('t', [
  /** The first of all. One that was paired gives its name, and a word of its own that the program is to sign. */
  z.object({ t: z.literal('hello'), name: text.optional(), word: text.optional() }),
  /** The program has proved who it is, and now the board does. */
  z.object({ t: z.literal('proof'), proof: text }),
  /** The user has typed the code that the program has printed: the board's half of a pairing. */
  z.object({ t: z.literal('pair'), word: text }),
  z.object({
    t: z.literal('register'),
    ...boardInfo,
    url: text,
    /** The component's turn that the board still waits for. */
    compturn: turn.optional(),
    fileMode: flag.optional(),
  }),
  z.object({ t: z.literal('state'), ...boardInfo, fileMode: flag.optional() }),
  /** Answers a tool call, once. */
  z.object({ t: z.literal('result'), id, ok: flag, data: z.json().optional(), error: longText.optional() }),
  z.object({ t: z.literal('artifact-ai'), id: turn, prompt: longText, json: flag }),
  z.object({ t: z.literal('automation-auth'), server: text, email: text, token: longText }),
  z.object({
    t: z.literal('chat'),
    id: turn,
    text: longText,
    /** The part of the window that asks, such as "skilldraft". */
    surface: text.optional(),
    /** Says that this is no message of the conversation. */
    utility: flag.optional(),
    /** All that goes with a message. */
    query: question.optional(),
    /** Pictures can be drawn for this board. */
    canDraw: flag.optional(),
    /** The first name of the user who asks. */
    user: text.optional(),
  }),
  z.object({ t: z.literal('forget'), session: text }),
  z.object({ t: z.literal('generate'), id: turn, request: generation }),
  /** Ends a turn of either kind. */
  z.object({ t: z.literal('cancel'), id: turn }),
  ...codeRequests,
]);
export type BoardFrame = z.output<typeof boardFrame>;
