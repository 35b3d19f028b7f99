import type { ToolSet } from 'ai';
import { z } from 'zod';
import * as work from '#contract/ai/board-work.ts';
import {
  type AssistantWish,
  asking,
  type CreatedItem,
  planning,
  type WindowCall,
  type WindowCalls,
  windowActions,
} from '#contract/ai/hands.ts';
import { noModelFor } from '#contract/ai/missing-models.ts';
import { sumUp } from '#contract/ai/sum-up.ts';
import { thingOf } from '#contract/ai/things.ts';
import { cutText } from '#contract/cut-text.ts';
import { readingHere } from '../../base/Beside.ts';
import { Pictures } from '../pictures/Pictures.ts';
import { writerOf } from '../writers.ts';
import { changeDocument } from './change-document.ts';
import type { Hands } from './converse.ts';
import { drawInto } from './draw-into.ts';
import { editInShort } from './edit-in-short.ts';
import { askedFor, lackOf } from './kinds-in-words.ts';
import { type PageThing, tellPage, tellThing } from './page-in-words.ts';
import { findWebPictures } from './page-pictures.ts';
import { readOpenPage } from './read-open-page.ts';
import { defineTool } from './tool.ts';
import type { Workplace } from './Workplace.ts';
import { writeThing } from './write-thing.ts';

/** What a model has written as code, which only its own way changes. */
const isBuilt = ({ type }: PageThing): boolean => ['QZ_Artifact_ID', 'QZ_PrototypeLite_ID'].includes(type);

/** The most that a model is told of another page, in tokens. */
const mostOfPage = 10_000;

const done = 'Done, unless the user hears otherwise.';

/** What a model can do on the page of a window. Nothing happens there before `calls` are carried out, as one step. */
export class PageHands implements Hands {
  /** The steps in the order of the calls, also where one takes longer than the next. */
  private begun: (work.WorkStep | undefined)[] = [];
  private readonly others: WindowCall[] = [];
  /** Those that this answer makes have pages of their own, to which it can link. */
  private readonly newScreens = new Set<string>();
  things: readonly PageThing[];

  constructor(private readonly workplace: Workplace) {
    this.things = workplace.things;
  }

  readonly numberOf = (cid: string): number => this.workplace.numberOf(cid);

  private get steps(): readonly work.WorkStep[] {
    return this.begun.flatMap((step) => step ?? []);
  }

  get calls(): readonly WindowCall[] {
    const { page } = this.workplace.query;
    const onPage = page !== undefined && { page };
    const others = this.others.map((call) =>
      ['create', 'change'].includes(call.name) ? { ...call, result: { ...Object(call.result), ...onPage } } : call,
    );
    const work = this.steps.length > 0 ? [{ name: 'work', result: { steps: this.steps, ...onPage } }] : [];
    // The last answer is the one before this.
    const isUndo = ({ name }: WindowCall) => name === 'undo';
    return [...others.filter(isUndo), ...work, ...others.filter((call) => !isUndo(call))];
  }

  /** Takes out what is to be done on the page so far, for a caller that does it at once. */
  takeSteps(): readonly work.WorkStep[] {
    const { steps } = this;
    this.begun = [];
    return steps;
  }

  /** What stands there now. Answers what is new. */
  async readAgain(): Promise<readonly PageThing[]> {
    const known = new Set(this.things.map(({ cid }) => cid));
    this.things = (await readOpenPage(this.workplace.window, this.numberOf)).things;
    return this.things.filter(({ cid }) => !known.has(cid));
  }

  get summary(): string {
    return sumUp(this.steps, this.others);
  }

  get tools(): ToolSet {
    const { query, pages = [], tools = {}, without = [], illustrate, isBoard } = this.workplace;
    const { can = [], canShow, skipIntake, imageChoice } = query;
    const isSettled = skipIntake || imageChoice !== undefined;
    const cannotDraw = !illustrate || !this.canDraw;
    const leftOut = new Set([
      !this.things.some(isBuilt) && 'rebuild',
      ...without,
      !canShow && 'guide',
      isSettled && 'ask',
      pages.length < 2 && 'page',
      cannotDraw && 'illustrate',
      isBoard && 'rename',
    ]);
    const able = can.flatMap((wish) => Object.entries(this.byAbility[wish]));
    return { ...Object.fromEntries(able.filter(([name]) => !leftOut.has(name))), ...tools };
  }

  private readonly byAbility: Readonly<Record<AssistantWish, ToolSet>> = {
    answer: {
      guide: defineTool(
        'Offers to show in the window how something is done there, where the user asks for that. Explain it in words too.',
        z.object({ goal: z.string().min(1) }),
        ({ goal }) => this.call('showme', { goal }),
      ),
    },

    find: {
      show: defineTool(
        'Shows the user where things are that the answer speaks of.',
        z.object({
          ids: z.array(z.int()).min(1),
          goes: z.boolean().describe('Whether the user has asked where it is: the view then goes to the first').optional(),
        }),
        ({ ids, goes }) => {
          const things = ids.map((id) => this.find(id));
          const components = things.map(({ cid, type, label, title, text }) => ({
            cid,
            type,
            label: title || cutText(text ?? '', 60) || label,
          }));
          return this.call('show', { components, ...(goes && { goes }) });
        },
      ),
      look: defineTool('Tells all that one thing says and holds.', work.oneThing, ({ id }) => tellThing(this.find(id))),
      find: defineTool('Finds things by their words.', work.find, ({ pattern }) => this.search(pattern)),
      page: defineTool('Tells what stands on another page of the project. Only the open one can be changed.', work.page, ({ name }) =>
        this.tellPage(name),
      ),
    },

    arrange: {
      arrange: defineTool(
        'Moves things together, tidy and near where they are: each group into a row, a column or a block. It may get a heading.',
        work.arrange,
        ({ groups }) => {
          const named = groups.map(({ ids, ...group }) => ({ ...group, items: ids.map((id) => this.find(id).cid) }));
          return this.take({ do: 'arrange', groups: named });
        },
      ),
    },

    change: {
      write: defineTool('Changes what a thing holds, such as the rows of a table or the cards of a Kanban board.', work.write, (given) =>
        changeDocument(this.find(given.id), given).then((step) => this.take(step)),
      ),
      rebuild: defineTool(
        'Has an application or a prototype changed that is there already, which takes minutes.',
        work.rebuild,
        ({ id, wish }) => {
          const thing = this.find(id);
          if (!isBuilt(thing)) throw new Error(`Thing ${id} is no application and no prototype. Change it by "write" or "edit".`);
          return this.call('change', { words: wish, cids: [thing.cid] });
        },
      ),
      rename: defineTool(
        'Gives a page of the project another name. The words of its screens stay: change those of the open one by "edit", and say that menus of other screens still have the old name.',
        work.rename,
        ({ name, to }) => {
          this.checkPage(name);
          if (this.workplace.pages?.includes(to)) throw new Error(`There is a page “${to}” already.`);
          return this.take({ do: 'rename', name, to });
        },
      ),
      undo: defineTool(
        'Takes back all that your last answer has done. Where a part of that is to stay, change back the rest by other tools instead.',
        z.object({}),
        () => this.call('undo', {}),
      ),
      illustrate: defineTool(
        'Has pictures drawn into a thing that is there already, wherever it has none, which takes minutes: a document, a timeline, a storyboard, a design or a mood board.',
        work.oneThing,
        ({ id }) => this.illustrate(id),
      ),
    },

    create: {
      make: defineTool('Makes a thing of a kind, with all its content.', work.make, (given) => this.make(given)),
      edit: defineTool('Adds, changes, moves, colours and removes single things, and connects them with arrows.', work.edit, (given) => {
        for (const { opens } of [...(given.add ?? []), ...(given.change ?? [])])
          if (opens !== undefined && !this.newScreens.has(opens)) this.checkPage(opens);
        return this.take({
          do: 'edit',
          ...editInShort(given, (id) => this.find(id)),
          isFree: given.at !== 'exact',
          ...this.placeOf(given.at),
        });
      }),
      copy: defineTool('Copies things, with all that lies in them.', work.copy, ({ ids, at, change }) => {
        const { c } = editInShort({ at: 'free', change }, (id) => this.find(id));
        return this.take({ do: 'copy', cids: ids.map((id) => this.find(id).cid), ...this.placeOf(at), ...(c.length > 0 && { c }) });
      }),
      artwork: defineTool(
        'Offers icons, illustrations or shapes of the libraries to choose from.',
        z.object({ kind: z.enum(['icons', 'illustrations', 'shapes']), words: z.string().min(1) }),
        (wanted) => this.call('artwork', wanted),
      ),
      pictures: defineTool(
        'Offers the pictures of a web page to choose from.',
        z.object({ address: z.string().min(1) }),
        async ({ address }) => {
          const images = await findWebPictures(address, this.workplace.window.beside ?? readingHere);
          if (images.length === 0) throw new Error('There are no pictures on this page that can be taken.');
          return this.call('webimages', { images });
        },
      ),
    },

    plan: {
      ask: defineTool('Asks the user in a form, where something larger could be made in quite different ways.', asking, ({ questions }) =>
        this.call('ask', { questions, words: this.workplace.words }),
      ),
      plan: defineTool(
        'Offers several things to choose from before they are made. Who writes each of them reads its brief and the words of the user, and nothing else.',
        planning,
        (plan) => this.call('plan', { ...plan, canDraw: this.canDraw, ...this.material }),
      ),
      buttons: defineTool(
        'Offers what the user can press to do it at once, where they ask how.',
        z.object({ actions: z.array(z.enum(windowActions)).min(1) }),
        ({ actions }) => this.call('actions', { actions }),
      ),
    },
  };

  private call<Name extends keyof WindowCalls>(name: Name, result: WindowCalls[Name]): string {
    this.others.push({ name, result });
    return done;
  }

  private take(step: work.WorkStep): string {
    this.begun.push(step);
    return done;
  }

  private get canDraw(): boolean {
    return this.workplace.window.canDraw ?? new Pictures().isThere;
  }

  private get material() {
    const { words, about, query } = this.workplace;
    const { attachedImageUrl: imageurl } = query;
    return { content: [words, about].filter(Boolean).join('\n\n'), ...(imageurl && { imageurl }) };
  }

  find(id: number): PageThing {
    const thing = this.things.find(({ cid }) => this.numberOf(cid) === id);
    if (!thing) throw new Error(`There is no thing ${id} here.`);
    return thing;
  }

  private checkPage(name: string): void {
    if (!this.workplace.pages?.includes(name)) throw new Error(`The project has no page “${name}”.`);
  }

  private async tellPage(name: string): Promise<string> {
    const { window } = this.workplace;
    this.checkPage(name);
    return tellPage(await readOpenPage(window, this.numberOf, name), this.numberOf, new Set(), mostOfPage);
  }

  private async search(pattern: string): Promise<string> {
    const { numberOf } = this;
    const { components } = await this.workplace.window.ask('boardsearch', { pattern, headLimit: 60 });
    const found = (Array.isArray(components) ? components : []) as (PageThing & { lines?: { text: string }[] })[];
    const said = (lines: readonly { text: string }[]) => JSON.stringify(lines.map(({ text }) => text).join(' / '));
    return found.map(({ cid, label, lines = [] }) => `${numberOf(cid)} ${label} ${said(lines)}`).join('\n') || 'Nothing has such words.';
  }

  private async make({ kind, title, content, pictures, at }: work.Make): Promise<string> {
    const { isBoard, query, illustrate } = this.workplace;
    const brief = String(content.brief ?? title);
    const lack = lackOf(kind, this.workplace);
    if (lack) throw new Error(lack);
    if (kind === 'artifact') return this.call('artifact', { brief });
    const isOpen = thingOf(kind).hasPictures && this.canDraw && illustrate !== undefined;
    const isDrawn = pictures ?? (isOpen && query.imageChoice);
    if (pictures && !this.canDraw) throw new Error(`${noModelFor('pictures')} Make it without.`);
    const asked = askedFor(kind, isBoard);
    const writer = writerOf(asked);
    const place = this.placeOf(at);
    if (!writer) return this.create({ kind, title, brief, ...place });
    const index = this.begun.push(undefined) - 1;
    if (kind === 'screen' && !place.place) this.newScreens.add(title);
    const answer = await writeThing(this.workplace, { kind, writer, asked, title, content, isDrawn });
    const more = { ...place, ...(isOpen && isDrawn === undefined && { mayHavePictures: true as const }) };
    this.begun[index] = { do: 'show', title, kind, answer, ...more };
    return done;
  }

  /** The place that "below 7" names. */
  private placeOf(at = ''): { readonly place?: work.WantedPlace } {
    const [, side, id] = /^(.+) (\d+)$/.exec(at) ?? [];
    return id ? { place: { side: side as work.WantedPlace['side'], cid: this.find(Number(id)).cid } } : {};
  }

  private async illustrate(id: number): Promise<string> {
    const thing = this.find(id);
    const { illustrate, window } = this.workplace;
    if (!illustrate) throw new Error(noModelFor('pictures'));
    const place = this.begun.push(undefined) - 1;
    const { step, problem: label } = await drawInto(thing, this.things, illustrate);
    if (label) for (const phase of ['start', 'end'] as const) window.tell({ phase, stepId: `pictures of ${thing.cid}`, label, ok: false });
    this.begun[place] = step;
    return done;
  }

  /** What takes a server of its own, the window asks for. */
  private create(item: CreatedItem): string {
    const { imageurl } = this.material;
    const asked = this.others.find(({ name }) => name === 'create');
    const items = [...(asked ? (asked.result as WindowCalls['create']).items : []), item];
    const result = { items, canDraw: this.canDraw, ...(imageurl && { imageurl }) } satisfies WindowCalls['create'];
    if (asked) Object.assign(asked, { result });
    else this.call('create', result);
    return done;
  }
}
