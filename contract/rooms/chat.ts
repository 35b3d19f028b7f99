import { z } from 'zod';
import { type WindowCall, wishes } from '../ai/hands.ts';
import { flag, id, longText, text } from '../shapes.ts';

/** What the service takes of a message of the team chat. Who wrote it and when is the service's to say. */
export const newChatMessage = z.object({
  id,
  /** Text with line breaks and links, as markup. */
  message: z.string().min(1).max(100_000, 'The message is too long.'),
  isAnnotate: flag.optional(),
  /** The spot that it points at: "x,y". */
  pos: z.string().max(40).nullish(),
  annotatePageId: z.string().max(64).nullish(),
  /** User names in lower case. */
  mentions: z.array(text).max(10).optional(),
});

/** A component that a message is about, or that was made for it. */
const component = z.object({ cid: text, type: text, label: text });
export type ChatComponent = z.output<typeof component>;

/** What goes with a message to "@veka", for her alone. */
export const forVeka = z.object({
  reqid: text,
  context: z.object({ selected: z.array(component).max(8).optional(), pointed: component.optional() }).nullable(),
  /** All that is selected: the context has only the first. */
  selected: z.array(text).max(5000).optional(),
  /** What the window can do for her. */
  can: z.array(z.enum(wishes)).max(20).optional(),
});
export type ForVeka = z.output<typeof forVeka>;

/** How a message to "@veka" fares, for all in the room. */
export interface AgentStatus {
  state: 'start' | 'busy' | 'limit' | 'failed' | 'end';
}

/** The window of whoever asked collects what is made for a request, and reports it once the request has ended. */
export const handoffReport = z.object({
  handoff: text,
  state: text,
  components: z.array(component).max(200),
  /** What could not be done, for all to read. */
  problem: longText.optional(),
});
export type HandoffReport = z.output<typeof handoffReport>;
export interface HandoffMessage {
  handoff: string;
  state: 'start' | 'end';
  /** What the window is to do before it reports. */
  functions?: readonly WindowCall[];
}

export interface ChatMessage extends z.output<typeof newChatMessage> {
  /** Written by Veka, in markdown. */
  halvoro?: boolean;
  components?: ChatComponent[];
  creator: string;
  creatorFirstName: string;
  createDate: string;
}

export const typingReport = z.object({ creator: text, creatorFirstName: text, typing: flag });
export type TypingReport = z.output<typeof typingReport>;

/** A request for earlier chat messages. Without a cursor it asks for the newest. */
export const historyRequest = z.object({ before: z.string().max(20).nullish() });

/** `teamchatmissed` asks for the messages of so many last milliseconds, which come as `textmsg`. */
export const missedRequest = z.object({ during: z.number().nonnegative() });

/** Answers `teamchathistory`, to the asking window alone. */
export interface ChatHistory {
  /** The field of the same name in the question. */
  before?: string | null;
  /** The oldest first. */
  messages: ChatMessage[];
  cursor: string | null;
  hasOlder: boolean;
}
