import { z } from 'zod';
import { flag, id, longText, text } from '../shapes.ts';
import { pilotCall } from './autopilot.ts';
import { type WindowCall, wishes } from './hands.ts';
import { appliedBrand } from './requests.ts';

/** A component that a question is about. */
const selected = z.looseObject({ cid: text, componentType: text, componentLabel: text, canModify: flag });
export type SelectedComponent = z.output<typeof selected>;

/** The most used colours and fonts of some components. */
export const style = z.object({
  colors: z.array(z.object({ hex: text, count: z.number() })).max(10),
  fonts: z.array(z.object({ fontType: text, isGoogleFont: flag, fontSize: z.number(), count: z.number() })).max(5),
});
export type StyleData = z.output<typeof style>;

/** Components that a question is about, or that something new is to be like. */
const reference = z.object({
  /** The component in the short form in which boards travel, with short ids; empty where that would be too long. */
  componentData: longText,
  /** What they say: a line for each. */
  words: longText,
  styleData: style.optional(),
  imageUrls: z.array(longText).max(50).optional(),
  refWidth: z.number().optional(),
  refHeight: z.number().optional(),
  /** The device that is drawn around them. */
  deviceType: text.optional(),
});
export type ReferenceData = z.output<typeof reference>;

export const question = z.looseObject({
  /** Names the turn: all that comes of it carries it too. */
  reqid: text,
  /** The conversation that it belongs to. */
  sessionid: text,
  question: longText,
  /** The user's own words, where the question holds a document besides. */
  userPrompt: longText.optional(),
  /** The page on which it was asked. */
  page: text.optional(),
  selected: z.array(selected).max(5000).optional(),
  /** What was made in this conversation, the newest first. */
  made: z.array(text).max(100).optional(),
  reference: reference.optional(),
  style: style.optional(),
  attachedImageUrl: longText.optional(),
  /** What a skill asks for besides. */
  instructions: longText.optional(),
  brandKit: appliedBrand.optional(),
  /** What the skill makes that the user has applied, by the key of its output type. */
  makes: text.optional(),
  /** What the window has said of the last answer, as that something could not be done. */
  notDone: longText.optional(),
  /** What the question is about, from a connected app. */
  content: longText.optional(),
  /** What was said before, where several people talk. */
  chat: longText.optional(),
  modeltype: text.optional(),
  /** What the window can do for this user, besides showing an answer. */
  can: z.array(z.enum(wishes)).max(20).optional(),
  /** The board is a file of the user's machine, which holds no applications. */
  inFile: flag.optional(),
  /** The window can show how something is done in it. */
  canShow: flag.optional(),
  /** The user has answered the quick questions already, or asks where there are none. */
  skipIntake: flag.optional(),
  /** Whether to draw pictures, where the user has said that. */
  imageChoice: flag.optional(),
});
export type Question = z.output<typeof question>;

/** What a window sends as `halvoro`. */
export const assistantCall = z.discriminatedUnion('calltype', [
  z.looseObject({ calltype: z.literal('getresponse'), data: z.object({ query: question }) }),
  /** Whether a question is about what is selected. */
  z.looseObject({ calltype: z.literal('classifyintent'), data: z.object({ reqid: text, text: longText }) }),
  z.looseObject({ calltype: z.literal('cancelrequest') }),
  z.looseObject({ calltype: z.literal('resetmemory'), data: z.object({ sessionid: text }) }),
  /** Reads a web page for the user's own agent. */
  z.looseObject({
    calltype: z.literal('webextract'),
    data: z.object({ reqid: text, op: z.enum(['fetch', 'styles', 'images']), url: text }),
  }),
  /** What connected apps hold about the words of a prompt. In a conversation these may be about something else, or about what was said before. */
  z.looseObject({
    calltype: z.literal('connectorproxy'),
    data: z.object({ reqid: text, op: z.literal('read'), sources: z.array(id).max(20), words: longText, isTalk: flag.optional() }),
  }),
  z.looseObject({ calltype: z.literal('summarizecontent'), data: z.object({ reqid: text, content: longText }) }),
  /** The last answer has come while its user was looking elsewhere. */
  z.looseObject({ calltype: z.literal('notifycomplete') }),
  z.looseObject({ calltype: z.literal('autopilot'), data: z.intersection(z.object({ reqid: text }), pilotCall) }),
]);

/** One thing that the assistant does on the way to its answer. */
export interface AssistantStep {
  stepId: string;
  label?: string;
  detail?: string;
  icon?: string;
  iconUrl?: string;
  /** Whether the step has succeeded; missing while it runs. */
  ok?: boolean;
  elapsedMs?: number;
  summary?: string;
}

/** A UI pack of the store that an answer on the dashboard offers. */
export interface OfferedPack {
  readonly id: string;
  readonly name: string;
  readonly score: number;
}

/** The end of an answer. Another service than ours may know articles that are about the question, the best first. */
export interface AssistantReply {
  answer?: string;
  /** The model has said nothing itself: the answer sums up what it decided, and the window corrects that by what was done. */
  isSummary?: true;
  /** What the window does now, one after the other. Another service than ours may send a single one. */
  functions?: readonly WindowCall[];
  function?: WindowCall;
  uipacks?: readonly OfferedPack[];
  relevantArticles?: readonly { readonly score: number; readonly action_type?: string; readonly metadata?: { readonly url?: string } }[];
}

/** The intent of a question: "modify" is about what is selected. */
export type Intent = 'modify' | 'create';

/** What the window that asked hears of a turn. */
export interface AssistantNews {
  cmd: string;
  reqid: string;
  /** The whole answer so far. */
  text?: string;
  step?: AssistantStep & { phase: 'start' | 'end' };
  /** Answers `classifyintent`. */
  intent?: Intent;
  /** The whole reply. It ends the turn, as an error does. */
  data?: AssistantReply;
  error?: string;
}
