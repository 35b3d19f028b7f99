/*
 * Answers one message on a dashboard by giving `converse` the instructions, the user's words and
 * three tools. What the window is to do gathers in `calls` and comes back as the functions of the
 * reply. Two things take another way: offered packs are collected outside the tools and added to
 * the reply at the end, and a message to the support is mailed while the turn still runs.
 */
import type { ToolSet } from 'ai';
import { z } from 'zod';
import type { AssistantReply, OfferedPack, Question } from '#contract/ai/assistant.ts';
import type { DashboardCalls, WindowCall } from '#contract/ai/hands.ts';
import type { Caller } from '../../base/Caller.ts';
import { supportAddress } from '../../Mails.ts';
import { modelInstructions } from '../writers.ts';
import { questionContent } from './content.ts';
import { converse, type Hands, type Talker } from './converse.ts';
import { cutTo } from './Memory.ts';
import { defineTool } from './tool.ts';

/** The packs of the store that fit some words. */
export type FindPacks = (caller: Caller, words: string) => readonly OfferedPack[];

/** One turn on a dashboard, where nothing is open: the assistant starts projects, and writes to the support. */
export async function answerOnDashboard(talker: Talker, query: Question, caller: Caller, findPacks: FindPacks): Promise<AssistantReply> {
  const { question: words, modeltype, instructions: skill } = query;
  const { instructions } = await modelInstructions('dashboard');
  // Lives outside the hands, as `converse` asks for new ones at each attempt. Keyed by id, so a
  // pack that is found twice is offered once.
  const offered = new Map<string, OfferedPack>();
  const offer = (packs: readonly OfferedPack[]) => {
    for (const pack of packs) offered.set(pack.id, pack);
    return packs.map(({ name }) => name).join(', ') || 'The store has none for that.';
  };
  const reply = await converse(talker, {
    instructions: [instructions, skill].filter(Boolean).join('\n\n'),
    words,
    modeltype,
    // Called again with less room when the model finds the request too long. Nothing is open here,
    // so there is neither a document nor anything from the web to include.
    content: (room) => cutTo(room, questionContent(query, '', undefined)),
    // New hands for each attempt, so that calls from a refused one do not reach the window.
    hands: () => new DashboardHands(caller, words, (about) => offer(findPacks(caller, about))),
  });
  return { ...reply, ...(offered.size > 0 && { uipacks: [...offered.values()] }) };
}

class DashboardHands implements Hands {
  readonly calls: WindowCall[] = [];
  /**
   * Stands as the answer when the model only calls tools, so the reply then has no words.
   */
  readonly summary = '';

  constructor(
    private readonly caller: Caller,
    private readonly words: string,
    private readonly offerPacks: (about: string) => string,
  ) {}

  /**
   * The tools read `this` only when they are called, by which time the constructor has set its
   * fields.
   */
  readonly tools: ToolSet = {
    start_project: defineTool(
      'Starts a project and has its first content made.',
      z.object({
        kind: z.enum(['wireframe', 'board']).describe('"wireframe": screens of an application or web site; "board": anything else'),
        title: z.string().min(1),
        wish: z.string().min(1).describe('What is to be made there, with all that the user has said of it'),
      }),
      ({ kind, title: projectTitle, wish: aiPrompt }) => {
        // The model chooses between plain words, and the window gets its own name for the kind:
        // "board" becomes "mindcove", while "wireframe" stays as it is.
        const projectType = kind === 'board' ? 'mindcove' : 'wireframe';
        const data = { projectType, creationMethod: 'ai', projectTitle, templateId: '', aiPrompt, uikitType: '' } as const;
        this.calls.push({ name: 'create_project', result: { data } satisfies DashboardCalls['create_project'] });
        // Told to the model only. The project starts when the window carries out the call after
        // the turn.
        return 'It is being started.';
      },
    ),
    write_to_support: defineTool(
      'Sends the last message of the user to the support of Quazel, as it is. Ask first what is to stand in it, unless that is their message.',
      z.object({}),
      async () => {
        // The same sentence goes to the window and to the model, so both know what became of the
        // message.
        const result = await this.writeToSupport();
        this.calls.push({ name: 'send_support_email', result });
        return result;
      },
    ),
    offer_packs: defineTool(
      'Offers packs of UI components for wireframes that the store has.',
      z.object({ about: z.string() }),
      ({ about }) => this.offerPacks(about),
    ),
  };

  private async writeToSupport(): Promise<DashboardCalls['send_support_email']> {
    const { service, user } = this.caller;
    const { mails } = service;
    // Sends the user's words rather than anything the model wrote, with the username after a blank
    // line to say whom to answer.
    mails.send({ to: supportAddress, subject: 'A message by way of Veka', text: `${this.words}\n\n${user.username}` }, user);
    const { state } = await mails.fateOf(supportAddress, user);
    // A function as the replacement keeps a `$` in the username from being read as a pattern.
    // Sentences without ADDRESS stay as they are.
    return whereMessageIs[state].replace('ADDRESS', () => user.username);
  }
}

/**
 * Has a sentence for each state that `fateOf` can give, so a new state there needs one here.
 */
const whereMessageIs = {
  sent: 'Your message has gone to our support. They answer to ADDRESS.',
  delayed: 'Your message goes to our support as soon as the mail server can be reached. They answer to ADDRESS.',
  refused: `The mail server refuses the message, so nobody reads it. Write to ${supportAddress} yourself.`,
  kept: `This service sends no mail, so nobody reads your message yet. Write to ${supportAddress} yourself.`,
} as const;
