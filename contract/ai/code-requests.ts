import { z } from 'zod';

// What a board asks of the coding agent that works for one of its sessions. What it hears is in `agent-frames.ts`.

const text = z.string();
/** Names the session: the component's `cid`. */
const sid = z.string().min(1).max(100);
const reqId = z.string().min(1).max(200);

/** What a board asks. */
export const codeRequests = [
  z.object({
    t: z.literal('code-open'),
    sid,
    /** The agent's own name for an earlier session, which goes on. */
    resume: z.string().max(500).nullable(),
    repo: z.looseObject({ fullName: z.string().max(300) }).nullable(),
    /** How many events have arrived since the last time, where this window had the agent before: a connection may be lost unnoticed. */
    heard: z.int().min(0).optional(),
  }),
  z.object({ t: z.literal('code-prompt'), sid, text }),
  z.object({
    t: z.literal('code-answer'),
    sid,
    reqId,
    behavior: z.enum(['allow', 'deny']),
    /** An answer for the whole session, which need not be asked for again. */
    scope: z.literal('session').optional(),
    /** The answers by the texts of their questions. */
    answers: z.record(text, text).optional(),
  }),
  z.object({ t: z.literal('code-stop'), sid }),
  /** Ends the agent. */
  z.object({ t: z.literal('code-close'), sid }),
] as const;

export type CodeRequest = z.output<(typeof codeRequests)[number]>;
/** One operation, as windows write it: `{ op: 'prompt', sid, text }`. */
export type CodeOperation = {
  [Name in CodeRequest['t']]: Name extends `code-${infer Op}` ? { readonly op: Op } & Omit<Extract<CodeRequest, { t: Name }>, 't'> : never;
}[Exclude<CodeRequest['t'], 'code-open'>];
