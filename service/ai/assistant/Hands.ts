import { z } from 'zod';
import type { AssistantReply, AssistantStep, Question } from '../../../contract/ai/assistant.ts';
import { asking, creating, finding, type Material, planning, type WindowCalls, type Wish, wishes } from '../../../contract/ai/hands.ts';
import type { ArtworkKind } from '../../../contract/artwork.ts';
import type { QueryAnswer, QueryName } from '../../../contract/rooms/queries.ts';
import { thingFor } from '../../managers/skills/output-types.ts';
import { instructionsOf } from '../kinds.ts';
import type { Example } from '../Model.ts';
import { Pictures } from '../Pictures.ts';
import type { Asking } from '../Requests.ts';
import { groupsOf, type Listed, meantBy, saidBy } from './grouping.ts';
import { cutTo } from './Memory.ts';
import { pageWanted, picturesOf } from './page-pictures.ts';

/** The window whose user asks. */
export interface Window {
  ask(name: QueryName, fields: object): Promise<QueryAnswer>;
  tell(step: AssistantStep & { phase: 'start' | 'end' }): void;
  /** What the user has sent along, if anything. */
  picture?(): Promise<Uint8Array | undefined>;
}

/** What a question comes to when it is about more than words. `found` is what the answer is to be about. */
export type Done = Pick<AssistantReply, 'answer' | 'functions'> & { readonly found?: string };

/**
 * What the assistant does on the page of a window. A first, tiny request says what the question is after, a second one how; the window does
 * it. What the user is told was done comes from that, never from the model.
 */
export class Hands {
  constructor(
    private readonly asked: Asking,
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
    if (!this.query.skipIntake && isQuestion.test(words)) return undefined;
    const { makes, reference } = this.query;
    const kind = makes && !reference && !this.query.skipIntake && can.includes('create') && thingFor(makes);
    if (kind) return this.create([{ kind, title: words.slice(0, 80), brief: words }], content);
    const wanted = this.query.skipIntake ? 'plan' : searchIn(words) ? 'find' : await this.wishOf(words);
    if (can.includes(wanted)) return this.ways[wanted]?.(words, content);
    return ['arrange', 'change'].includes(wanted) ? { answer: 'You can only look here, so I cannot change anything for you.' } : undefined;
  }

  /** What cannot be meant is not offered to the model. */
  private async wishOf(words: string): Promise<Wish> {
    const unlikely: readonly Wish[] = this.query.reference ? ['find', 'plan'] : ['change'];
    const likely = wishes.filter((wish) => !unlikely.includes(wish));
    const shape = z.object({ wish: z.enum(likely) });
    return (await this.fill(shape, 'wish', words, '', ({ answer }) => shape.safeParse(answer).success)).wish;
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
      const { ok, moved, stays, problem } = await this.step('Arranging', topics.join(', '), () => this.window.ask('arrange', { groups }));
      const [movedCids, staying] = [moved, stays].map((cids) => (Array.isArray(cids) ? cids : []));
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
      if (!skipIntake && imageChoice === undefined && !content && !attachedImageUrl) {
        const { questions } = await this.step('Preparing', 'quick questions', () => this.fill(asking, 'asking', words));
        return { functions: [call('ask', { questions, words })] };
      }
      const { title, items } = await this.fill(planning, 'planning', words, cutTo(this.room * 0.5, content));
      return { functions: [call('plan', { title, items, canDraw: new Pictures().isThere, ...this.materialOf(content) })] };
    },
  };

  private create(items: WindowCalls['create']['items'], content: string): Done {
    // In the team chat nobody can be asked.
    const canDraw = new Pictures().isThere && this.query.can?.includes('plan') === true;
    return { functions: [call('create', { items, canDraw, ...this.materialOf(content) })] };
  }

  private materialOf(content: string): Material {
    const { attachedImageUrl: imageurl } = this.query;
    return { ...(content && { content }), ...(imageurl && { imageurl }) };
  }

  private async showPictures(address: string): Promise<Done> {
    const images = await this.step('Looking at', address, () => picturesOf(address));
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

  /** Shows some of the work while it goes on. */
  async step<Result>(label: string, detail: string, work: () => Promise<Result>): Promise<Result> {
    const [step, start] = [{ stepId: label, label, detail }, performance.now()];
    this.window.tell({ phase: 'start', ...step });
    let ok = false;
    try {
      const result = await work();
      ok = Object(result).ok !== false;
      return result;
    } finally {
      this.window.tell({ phase: 'end', ...step, ok, elapsedMs: performance.now() - start });
    }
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
const isQuestion =
  /^\s*(?:how (?:do|can|could|should|does|to|much|many|long)|why|who|which|when|what(?:'s| is| are| does| do| did| was| should| would| can| could))\b/i;

/** "An icon of a dog", "find illustrations about travelling": the libraries have them ready. */
function artworkWanted(words: string): WindowCalls['artwork'] | undefined {
  const [, kind = '', about = ''] =
    /^(?:(?:please|find|search|show|give|add|get|insert|me|i need|an?|some|the)\s+)*(icon|illustration|shape)s?\s+(?:of|for|with|about)\s+(?:an?\s+|the\s+)?([^.!?\n]{2,40})[.!?]?$/i.exec(
      words.trim(),
    ) ?? [];
  return about ? { kind: `${kind.toLowerCase()}s` as ArtworkKind, words: about.trim() } : undefined;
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
