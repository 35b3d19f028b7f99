import { z } from 'zod';
import type { Question } from '#contract/ai/assistant.ts';
import type { DashboardCalls } from '#contract/ai/hands.ts';
import { supportAddress } from '../../Mails.ts';
import type { Asking } from '../Requests.ts';
import { instructionsOf } from '../writers.ts';
import type { Done } from './Hands.ts';

const starting = z.object({ wish: z.enum(['answer', 'wireframe', 'board', 'support']) });

/** What the assistant says when it needs one more word. What comes next is the answer to it. */
const questions = {
  wireframe: 'What shall the wireframe be called?',
  board: 'What shall the board be called?',
  support: 'What shall I write to our support? Your next message goes there as it is.',
} as const;

/** What the assistant does on a dashboard, where nothing is open: it starts projects, and writes to the support. */
export class DashboardHands {
  constructor(
    private readonly asked: Asking,
    private readonly query: Question,
    /** The last question of the conversation and what was said to it. */
    private readonly before: readonly [question: string, answer: string] | undefined,
  ) {}

  /** Nothing where words are all that is asked for. */
  async work(words: string): Promise<Done | undefined> {
    const [earlier = '', said] = this.before ?? [];
    if (isGivenUp.test(words) && Object.values<unknown>(questions).includes(said)) return { answer: 'All right, nothing was done.' };
    if (said === questions.support) return this.writeToSupport(words);
    const named = said === questions.wireframe ? 'wireframe' : said === questions.board ? 'board' : undefined;
    if (named && isName(words)) return start(named, earlier, titleIn(words) ?? unquoted(words));
    const wish = await this.wishOf(words);
    if (wish === 'answer') return undefined;
    if (wish === 'support') return { answer: questions.support };
    const title = titleIn(words);
    return title ? start(wish, words, title) : { answer: questions[wish], functions: [{ name: 'create_project', result: {} }] };
  }

  private async wishOf(words: string): Promise<z.output<typeof starting>['wish']> {
    const { model, signal } = this.asked;
    const { instructions, examples } = await instructionsOf('starting');
    return (await model.fill(starting, { instructions, examples, words, signal, model: this.query.modeltype })).answer.wish;
  }

  private writeToSupport(words: string): Done {
    const { service, user } = this.asked.caller;
    const { mails } = service;
    mails.send({ to: supportAddress, subject: 'A message by way of Veka', text: `${words}\n\n${user.username}` });
    const result: DashboardCalls['send_support_email'] = whereMessageIs[mails.state].replace('ADDRESS', () => user.username);
    return { functions: [{ name: 'send_support_email', result }] };
  }
}

const whereMessageIs = {
  sent: 'Your message has gone to our support. They answer to ADDRESS.',
  delayed: 'Your message goes to our support as soon as the mail server can be reached. They answer to ADDRESS.',
  kept: `This service sends no mail, so nobody reads your message yet. Write to ${supportAddress} yourself.`,
} as const;

function start(kind: 'wireframe' | 'board', aiPrompt: string, projectTitle: string): Done {
  const projectType = kind === 'board' ? 'mindcove' : 'wireframe';
  const data = { projectType, creationMethod: 'ai', projectTitle, templateId: '', aiPrompt, uikitType: '' } as const;
  return { functions: [{ name: 'create_project', result: { data } satisfies DashboardCalls['create_project'] }] };
}

const isGivenUp = /^\s*(?:no|nothing|never ?mind|cancel|stop|forget (?:it|that))\b[^a-z]*$/i;

/** Whoever asks back, or writes at length, has not said a name. */
const isName = (words: string) => words.length <= 100 && !/\?\s*$|\n/.test(words);

/** "A wireframe for a bakery called Sweet Crumbs" */
function titleIn(words: string): string | undefined {
  const [, title] = /\b(?:called|named|titled|call it|name it)\s+([^\n]{1,100}?)[.!]?\s*$/i.exec(words) ?? [];
  return title && unquoted(title);
}

const unquoted = (title: string) => title.trim().replace(/^["“'„](.+)["”'“]$/, '$1');
