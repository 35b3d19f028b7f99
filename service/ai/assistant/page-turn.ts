import type { ToolSet } from 'ai';
import type { AssistantReply, Question } from '#contract/ai/assistant.ts';
import { madeFor } from '#contract/ai/things.ts';
import type { Brand } from '../layouts/brand.ts';
import { searchWeb, webSearchToken } from '../pictures/search.ts';
import { modelInstructions } from '../writers.ts';
import { questionContent } from './content.ts';
import { converse, type Talker } from './converse.ts';
import { kindsInWords } from './kinds-in-words.ts';
import { cutTo, tokensIn } from './Memory.ts';
import { PageHands } from './PageHands.ts';
import { tellPage } from './page-in-words.ts';
import { readOpenPage } from './read-open-page.ts';
import { showStep, type Window } from './Window.ts';

/** The window in which somebody asks, and who answers. */
export interface TurnPlace {
  readonly window: Window;
  /** The page belongs to a whiteboard; otherwise it has a screen. */
  readonly isBoard: boolean;
  /** The first name of the user who asks, where that is known. */
  readonly user?: string | undefined;
  /** Names the instructions of the assistant that answers. */
  readonly role: string;
  /** Further instructions that belong to the place, by their names. */
  readonly more?: readonly string[] | undefined;
  /** What else is true there, for the model, which knows components by their numbers. */
  readonly told?: ((numberOf: (cid: string) => number) => string) | undefined;
  /** Tools that only this place has, and those that it does without. */
  readonly tools?: ToolSet | undefined;
  readonly without?: readonly string[] | undefined;
  /** The brand that the user has applied, as far as a writer uses it. */
  readonly brandFor?: ((writer: string) => Brand | undefined) | undefined;
  /** Draws the pictures of what was written for a component or an `aitype`. */
  illustrate?(asked: string, written: Record<string, unknown>): Promise<Record<string, unknown>>;
  /** Gets what the model can do there, where that calls it by another way. It then has all instructions in its role. */
  lend?(hands: PageHands): void;
}

/** One turn beside a page, which the model reads whole. What it decides, the window does as one step. */
export async function answerOnPage(talker: Talker, query: Question, place: TurnPlace): Promise<AssistantReply> {
  const { signal, past } = talker;
  const { window, isBoard, user, role, more = [], told } = place;
  const { question, userPrompt: asked = question, selected = [], made = [], makes, can = [], imageChoice } = query;
  const words = asked.replaceAll(webSearchToken, '').trim();
  const document = question.startsWith(asked) ? question.slice(asked.length).trim() : question;
  const { numbers } = past;
  const numberOf = (cid: string) => numbers.get(cid) ?? numbers.set(cid, numbers.size + 1).size;
  const page = await readOpenPage(window, numberOf);
  const last = made.filter((cid) => page.things.some((thing) => thing.cid === cid)).map(numberOf);
  const common = place.lend ? [] : can.includes('create') ? ['hands', isBoard ? 'boards' : 'screens'] : ['looking'];
  const names = [role, ...common, isBoard ? 'board-menus' : 'screen-menus', ...more];
  const parts = await Promise.all(names.map(async (name) => (await modelInstructions(name)).instructions));
  const kinds = parts.some((part) => part.includes('{{kinds}}')) ? await kindsInWords(isBoard, { window, query }) : '';
  const kind = makes && madeFor(makes);
  const instructions = [
    ...parts.map((part) => part.replace('{{kinds}}', () => kinds)),
    kind && kind !== 'text' && `The user has applied a skill, which makes a thing of the kind ${kind}.`,
    last.length > 0 && `What was made last in this conversation, the newest first: ${last.join(', ')}.`,
    user && `The user is called ${user}.`,
    imageChoice !== undefined && wantsPictures[imageChoice ? 'on' : 'off'],
    query.instructions,
    query.brandKit?.instructions,
    told?.(numberOf),
  ];
  const web = asked.includes(webSearchToken) ? await showStep(window, 'Searching the web', '', () => searchWeb(words, signal)) : undefined;
  const about = questionContent(query, document, web);
  return converse(talker, {
    instructions: instructions.filter(Boolean).join('\n\n'),
    words,
    modeltype: query.modeltype,
    picture: await window.picture?.(),
    about: document,
    content(room) {
      const closest = cutTo(room * 0.6, about);
      if (closest !== about) for (const phase of ['start', 'end'] as const) window.tell({ phase, ...onlyTheBeginning });
      const told = tellPage(page, numberOf, new Set(selected.map(({ cid }) => cid)), room - tokensIn(closest));
      return [closest, told].filter(Boolean).join('\n\n');
    },
    hands() {
      const hands = new PageHands({ ...place, things: page.things, pages: page.pages, size: page.size, numberOf, query, words, about });
      place.lend?.(hands);
      return hands;
    },
  });
}

const wantsPictures = {
  on: 'The user wants pictures drawn for what you make now. If they speak of a thing that is there already, have them drawn into that one.',
  off: 'The user wants no pictures drawn for what you make now. If they speak of a thing that is there already, it stays as it is.',
};

const onlyTheBeginning = {
  stepId: 'beginning',
  label: 'Reads only the beginning of the document',
  ok: false,
  summary: 'The model holds no more at a time. Its server can be given a larger context.',
};
