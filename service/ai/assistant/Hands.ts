import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { AssistantReply, AssistantStep, Question } from '#contract/ai/assistant.ts';
import { wantsOtherColour } from '#contract/ai/colour-wish.ts';
import { asking, creating, finding, type Material, planning, type WindowCalls, type Wish, wishes } from '#contract/ai/hands.ts';
import { addsTo, thingNamedIn, withoutAsking } from '#contract/ai/named-thing.ts';
import { selectionInWords } from '#contract/ai/selection-in-words.ts';
import { madeFor, thingOf } from '#contract/ai/things.ts';
import type { ArtworkKind } from '#contract/artwork.ts';
import type { QueryAnswer, QueryName } from '#contract/rooms/queries.ts';
import type { Example } from '../Model.ts';
import { Pictures } from '../Pictures.ts';
import type { Asking } from '../Requests.ts';
import { instructionsOf } from '../writers.ts';
import { bySection, groupsOf, type Listed, meantBy, saidBy } from './grouping.ts';
import { cutTo } from './Memory.ts';
import { pageWanted, picturesOf } from './page-pictures.ts';

/** The window whose user asks. */
export interface Window {
  ask(name: QueryName, fields: object): Promise<QueryAnswer>;
  tell(step: AssistantStep & { phase: 'start' | 'end' }): void;
  /** What the user has sent along, if anything. */
  picture?(): Promise<Uint8Array | undefined>;
  /** Whether pictures can be drawn for it, where that does not follow from the settings here. */
  readonly canDraw?: boolean;
  /** Something larger is planned without quick questions before. */
  readonly asksNothing?: boolean;
  /** The pictures of a web page, where another program reads that. */
  picturesOf?(address: string): ReturnType<typeof picturesOf>;
}

/** Of a wish that is asked about first, in characters. A longer one has said enough. */
const longestAsked = 1000;
/** So long the questions may take, in milliseconds. */
const patience = 60_000;

/** What a question comes to when it is about more than words. `found` is what the answer is to be about. */
export type Done = Pick<AssistantReply, 'answer' | 'functions'> & { readonly found?: string };

/**
 * What the assistant does on the page of a window. A first, tiny request says what the question is after, a second one how; the window does
 * it. What the user is told was done comes from that, never from the model.
 */
export class Hands {
  constructor(
    private readonly asked: Pick<Asking, 'model' | 'signal'>,
    private readonly query: Question,
    private readonly window: Window,
    /** For what the model reads, in tokens. */
    private readonly room: number,
  ) {}

  /** Nothing where words are all that is asked for. */
  async work(words: string, content: string): Promise<Done | undefined> {
    const { can = [] } = this.query;
    if (can.length === 0) return undefined;
    // Of what is offered to press, only a conversation with the assistant has room.
    const canOffer = can.includes('change');
    const address = canOffer && pageWanted(words);
    if (address) return this.showPictures(address);
    const artwork = canOffer && artworkWanted(words);
    if (artwork) return { answer: 'Press one to place it.', functions: [call('artwork', artwork)] };
    if (canOffer && can.includes('create') && applicationWanted.test(words)) return this.offerApplication(words);
    const { makes, reference, skipIntake } = this.query;
    if (!skipIntake && isQuestion.test(words)) return undefined;
    // "A larger chart" may be a change of what is selected, "a chart of these" is not.
    const [, into = ''] =
      ((reference || content) && /^\s*(?:please\s+)?(?:turn|convert|make)\b.*?\b(?:into|to)\s+(an?\s.+)/is.exec(words)) || [];
    const named = (!reference || into || /\b(?:of|for|about|from|with)\b/i.test(words)) && thingNamedIn(into || words);
    const kind = !skipIntake && can.includes('create') && (named || (makes && !reference && madeFor(makes)));
    if (kind === 'text') return undefined;
    if (kind === 'artifact') return this.offerApplication(words);
    // Each screen of an application becomes a page, where there are pages.
    if (kind === 'screen' && !can.includes('plan') && productWanted.test(words)) return this.ways.create?.(words, content);
    if (kind)
      return this.create([{ kind, title: titleFor(words), brief: thingOf(kind).needsServer ? withoutOrder(words) : words }], content);
    const wanted = skipIntake ? 'plan' : searchIn(words) ? 'find' : await this.wishOf(words);
    if (can.includes(wanted)) return this.ways[wanted]?.(words, content);
    if (wanted === 'create' && mediumWanted.test(words)) return { answer: 'You can only look here, so I cannot make anything for you.' };
    return ['arrange', 'change'].includes(wanted) ? { answer: 'You can only look here, so I cannot change anything for you.' } : undefined;
  }

  private offerApplication(brief: string): Done {
    if (this.query.inFile) return { answer: 'Small applications are stored by the service, so a local file cannot hold one.' };
    return {
      answer: 'I can build that as a small application that everybody here uses together.',
      functions: [call('artifact', { brief })],
    };
  }

  /** What cannot be meant is not offered to the model. */
  private async wishOf(words: string): Promise<Wish> {
    const { reference, selected } = this.query;
    if (reference && this.query.can?.includes('change') && addsTo(selected ?? [], words)) return 'change';
    if (reference && wantsOtherColour(words)) return 'change';
    const unlikely: readonly Wish[] = reference ? ['find', 'plan'] : ['change'];
    const likely = wishes.filter((wish) => !unlikely.includes(wish));
    const shape = z.object({ wish: z.enum(likely) });
    const told = reference && selected ? `Selected: ${selectionInWords(selected)}.\n${words}` : words;
    const fits = ({ answer, ...example }: Example) =>
      shape.safeParse(answer).success && (Boolean(reference) || !example.words.startsWith('Selected: '));
    return (await this.fill(shape, 'wish', told, '', fits)).wish;
  }

  private readonly ways: { readonly [Wanted in Wish]?: (words: string, content: string) => Promise<Done | undefined> } = {
    find: async (words) => {
      const named = searchIn(words);
      const sought = named ? [named] : (await this.fill(finding, 'finding', words)).words;
      const pattern = sought.map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|');
      const { ok, components } = await this.step('Searching the board', sought.join(', '), () =>
        this.window.ask('boardsearch', { pattern, headLimit: 40 }),
      );
      const found = listOf(components);
      if (!ok) return { answer: 'The board could not be searched. Try again.' };
      if (found.length === 0) return { answer: `Nothing on this board mentions ${sought.map((word) => `“${word}”`).join(' or ')}.` };
      return { found: linesOf(found), functions: [call('show', { components: found.slice(0, 12).map(pointerOf) })] };
    },

    arrange: async (words) => {
      const { components } = await this.window.ask('boardsearch', { limit: 400 });
      const { reference, selected: chosen = [] } = this.query;
      const selected = reference && chosen.length > 1 && new Set(chosen.map(({ cid }) => cid));
      const all = listOf(components);
      // Who has selected things has said which ones belong together.
      const things = selected ? all.filter(({ cid }) => selected.has(cid)) : meantBy(words, all);
      if (things.length === 0) return { answer: 'There is nothing here to arrange.' };
      const { topics, groups } =
        selected && !isByTopic.test(words)
          ? { topics: ['what is selected'], groups: [{ items: things.map(({ cid }) => cid) }] }
          : await groupsOf((...asked) => this.fill(...asked), things, words);
      if (groups.length === 0) return { answer: `I have found nothing about “${topics[0]}”.` };
      const parts = groups.some(({ title }) => title) ? bySection(groups, things) : [groups];
      const answers = await this.step('Arranging', topics.join(', '), async () => {
        const all: QueryAnswer[] = [];
        for (const part of parts) all.push(await this.window.ask('arrange', { groups: part }));
        return all;
      });
      const ok = answers.some((answer) => answer.ok);
      const problem = answers.find((answer) => answer.problem)?.problem;
      const [movedCids, staying] = ['moved', 'stays'].map((name) =>
        answers.flatMap(({ [name]: cids }) => (Array.isArray(cids) ? cids : [])),
      );
      const left = staying?.length ? ` ${countOf(staying.length)} locked or in use, and ${staying.length === 1 ? 'stays' : 'stay'}.` : '';
      if (!ok || !movedCids?.length) return { answer: typeof problem === 'string' ? problem : `Nothing was moved.${left}` };
      const first = things.filter(({ cid }) => cid === movedCids[0]).map(pointerOf);
      const answer = `${movedCids.length === 1 ? '1 thing has' : `${movedCids.length} things have`} a new place.${left}`;
      return { answer, functions: [call('show', { components: first })] };
    },

    change: async (words) => (this.query.reference ? { functions: [call('change', { words })] } : undefined),

    create: async (words, content) => {
      const picture = await this.window.picture?.();
      const shape = namesOneThing.test(words) ? oneThing : creating;
      const { items } = await this.fill(shape, 'creating', words, cutTo(this.room * 0.5, content), undefined, picture && [picture]);
      return this.create(items, content);
    },

    plan: async (words, content) => {
      const { skipIntake, imageChoice, attachedImageUrl } = this.query;
      // Who brings a file or a picture, or has made a choice already, has said what there is to say.
      const isSettled = skipIntake || this.window.asksNothing;
      if (!isSettled && imageChoice === undefined && !content && !attachedImageUrl && words.length <= longestAsked) {
        const asked = await this.step('Preparing', 'quick questions', () => this.questionsFor(words)).catch((error) => {
          // Nobody is kept from the plan by the questions before it.
          if (this.asked.signal.aborted) throw error;
        });
        if (asked) return { functions: [call('ask', { ...asked, words })] };
      }
      const { title, items } = await this.fill(planning, 'planning', words, cutTo(this.room * 0.5, content));
      return { functions: [call('plan', { title, items, canDraw: this.canDraw, ...this.materialOf(content) })] };
    },
  };

  private questionsFor(words: string) {
    const signal = AbortSignal.any([this.asked.signal, AbortSignal.timeout(patience)]);
    return new Hands({ ...this.asked, signal }, this.query, this.window, this.room).fill(asking, 'asking', words);
  }

  private create(items: WindowCalls['create']['items'], content: string): Done {
    // In the team chat nobody can be asked.
    const canDraw = this.canDraw && this.query.can?.includes('plan') === true;
    return { functions: [call('create', { items, canDraw, ...this.materialOf(content) })] };
  }

  private get canDraw(): boolean {
    return this.window.canDraw ?? new Pictures().isThere;
  }

  private materialOf(content: string): Material {
    const { attachedImageUrl: imageurl } = this.query;
    return { ...(content && { content }), ...(imageurl && { imageurl }) };
  }

  private async showPictures(address: string): Promise<Done> {
    const images = await this.step('Looking at', address, () => (this.window.picturesOf ?? picturesOf)(address));
    if (images.length === 0) return { answer: 'There are no pictures on this page that I can take.' };
    return { answer: 'Press a picture to import it.', functions: [call('webimages', { images })] };
  }

  private async fill<Answer>(
    shape: z.ZodType<Answer>,
    name: string,
    words: string,
    content = '',
    fits = (_example: Example) => true,
    pictures: readonly Uint8Array[] = [],
  ): Promise<Answer> {
    const { model, signal } = this.asked;
    const { modeltype } = this.query;
    const { instructions, examples } = await instructionsOf(name);
    const asked = {
      instructions,
      examples: examples.filter(fits),
      words,
      content,
      pictures,
      signal,
      ...(modeltype && { model: modeltype }),
    };
    return (await model.fill(shape, asked)).answer;
  }

  private step<Result>(label: string, detail: string, work: () => Promise<Result>): Promise<Result> {
    return showStep(this.window, label, detail, work);
  }
}

/** Shows some of the work while it goes on. */
export async function showStep<Result>(
  window: Pick<Window, 'tell'>,
  label: string,
  detail: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const [step, start] = [{ stepId: `${label} ${randomUUID()}`, label, detail }, performance.now()];
  window.tell({ phase: 'start', ...step });
  let ok = false;
  try {
    const result = await work();
    ok = Object(result).ok !== false;
    return result;
  } finally {
    window.tell({ phase: 'end', ...step, ok, elapsedMs: performance.now() - start });
  }
}

/** "Mind map of this document": a small model makes one for each of its headings. */
const namesOneThing =
  /^\s*(?:(?:please|make|create|draw|an?)\s+)*(?:mind ?map|notes)\b(?!.*\b(?:mind ?maps?|diagrams?|charts?|flowcharts?|tables?|checklists?|screens?|timelines?|boards?)\b)/is;
const oneThing = creating.extend({ items: creating.shape.items.max(1) });

const isByTopic = /\b(?:by|topics?|themes?|groups|categor\w+|cluster\w*)\b/i;

/** What the search field of the window looks for. */
const searchIn = (words: string) => /^Search this (?:page|board): (.+)/s.exec(words)?.[1]?.trim();

/** Nothing is to be done, which a small model overhears in "How do I start a meeting?". */
export const isQuestion =
  /^\s*(?:how (?:do|can|could|should|does|to|much|many|long)|why|who|which|when|what(?:'s| is| are| does| do| did| was| should| would| can| could))\b/i;

/** "An icon of a dog", "find illustrations about travelling": the libraries have them ready. */
function artworkWanted(words: string): WindowCalls['artwork'] | undefined {
  const [, kind = '', about = ''] =
    /^(?:(?:please|find|search|show|give|add|get|insert|me|i need|an?|some|the)\s+)*(icon|illustration|shape)s?\s+(?:of|for|with|about)\s+(?:an?\s+|the\s+)?([^.!?\n]{2,40})[.!?]?$/i.exec(
      words.trim(),
    ) ?? [];
  return about ? { kind: `${kind.toLowerCase()}s` as ArtworkKind, words: about.trim() } : undefined;
}

/** "A lottery for our stand-up", "build us a quiz about bees": something to use, not to look at. */
const applicationWanted =
  /^\s*(?:(?:please|make|build|create|give|me|us|i need|we need|an?|the|small|simple|little|quick|interactive)\s+)+(?:artifact|mini-?app|game|lottery|quiz|calculator|stopwatch|countdown)\b/i;

/** "Wireframe of a plant care app": all of it, and not one of its screens. */
const productWanted =
  /^(?!.*\b(?:screen|page|form|dialog|menu|dashboard|log-?in|sign-?(?:in|up))\b).*\b(?:apps?|web ?sites?|web ?shops?|(?:online )?(?:shop|store)|portal|platform)\b/is;

/** "Video about our school fair": a list can be told instead, this cannot. */
const mediumWanted =
  /^\s*(?:(?:please|can|could|you|i|we|want|need|make|create|draw|generate|give|me|us|an?|short|small|\d+|seconds?|minutes?)[\s-]+)*(?:video|film|image|picture|photo|3d model)(?:\s+(?:of|about|for|showing|with)\b|\s*[.!?]*$)/i;

/** What is drawn, filmed or played: its file is called by it, too. */
const withoutOrder = (words: string): string =>
  words
    .trim()
    .replace(/^generate new:\s*/i, '')
    .replace(/^(?:please\s+)?(?:create|make|draw|generate)\s+(?:(?:me|us)\s+)?(?=\S)/i, '')
    .replace(/^./, (letter) => letter.toUpperCase());

/** What the words say first: some go on for a paragraph. */
function titleFor(words: string): string {
  const [title = ''] = withoutAsking(words).split(/[,:;\n]|\.\s/, 1);
  return `${title.charAt(0).toUpperCase()}${title.slice(1, 80)}` || words.slice(0, 80);
}

const call = <Name extends keyof WindowCalls>(name: Name, result: WindowCalls[Name]) => ({ name, result });

const listOf = (components: unknown) => (Array.isArray(components) ? (components as Listed[]) : []);
const linesOf = (things: readonly Listed[]) => things.map((thing) => `${thing.label}: ${saidBy(thing)}`).join('\n');
const pointerOf = (thing: Listed) => ({
  cid: thing.cid,
  type: thing.type,
  label: thing.title || saidBy(thing).slice(0, 60) || thing.label,
});
const countOf = (count: number) => (count === 1 ? '1 is' : `${count} are`);
