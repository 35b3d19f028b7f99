import './hands.css';
import { html, nothing } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { notice } from '#common/widgets/notice.ts';
import type { AssistantReply } from '#contract/ai/assistant.ts';
import type { WorkStep } from '#contract/ai/board-work.ts';
import type { CreatedItem, WindowAction, WindowCall, WindowCalls } from '#contract/ai/hands.ts';
import { sumUp } from '#contract/ai/sum-up.ts';
import type { Execute } from '#subjects/assistant/Conversation.ts';
import type { EditorCommand } from '../../canvas/input/command.ts';
import { askFor, type WantedItem } from '../../generating/batch/ask-for.ts';
import { carryOut, type Shown } from '../../generating/carry-out.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { obstacleIn } from '../../generating/obstacle.ts';
import { watchOwnEdits } from '../../generating/own-edits.ts';
import { placeBeside } from '../../generating/place-beside.ts';
import { roomFor } from '../../generating/place-freely.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { AssistantController } from './AssistantController.ts';
import { changeThings } from './changing-things.ts';
import { _friendlyCompLabel, ComponentCards, goTo } from './component-cards.ts';
import { Deeds } from './Deeds.ts';
import { OfferedArtwork } from './OfferedArtwork.ts';
import { showOnPages } from './show-on-pages.ts';
import { WebPictures } from './WebPictures.ts';

type Reply = AssistantReply & { readonly function: WindowCall };

/** The text that stands in the conversation besides the answer, or in its place. */
export type Carried = Awaited<ReturnType<Execute>>;

/** Carries out one call. */
type Carry<Result> = (result: Result, signal: AbortSignal) => Promise<Carried> | Carried;

export type ShowStep = Extract<WorkStep, { do: 'show' }>;
export type PlacedItem = WantedItem & Pick<CreatedItem, 'place'>;

/** Carries out in this window what the service's answers ask for. */
export class QZ_QuazelActionController<Assistant extends AssistantController = AssistantController> {
  readonly cards: ComponentCards;
  protected readonly deeds = new Deeds();
  /** What has come of the last work on a page, in a sentence. */
  private outcome = '';

  constructor(protected readonly assistant: Assistant) {
    this.cards = new ComponentCards(assistant);
  }

  /** A call that this window does not know ends without a word. */
  async execFunction({ function: { name, result }, isSummary }: Reply, signal: AbortSignal): Promise<Carried> {
    const carry = Object.hasOwn(this.calls, name) ? (this.calls[name as keyof WindowCalls] as Carry<unknown>) : undefined;
    const { askedSkill, askedBrand: brand, askedLook: look } = this.assistant;
    const instructions = askedSkill?.systemPrompt;
    const said = await carry?.({ ...Object(result), brand, look, ...(instructions && { instructions }) }, signal);
    if (!isSummary || name !== 'work' || typeof said !== 'string') return said;
    return { instead: `${this.outcome}\n\n${said}`.trim(), why: said };
  }

  /** The user asks something else: what is open in the conversation is out of play. */
  supersede(): void {}

  /** What is done from now on belongs to the next answer. */
  beginAnswer(): void {
    this.deeds.begin();
  }

  protected get calls(): { readonly [Name in keyof WindowCalls]?: Carry<WindowCalls[Name]> } {
    return {
      create: ({ items, page, ...material }, signal) =>
        this.create(
          items.map((item) => ({ ...item, ...material })),
          signal,
          page,
        ),

      work: ({ steps, page }, signal) => this.work(steps, signal, page),

      change: async (given, signal) => {
        const page = await this.pageOf(given.page);
        if (typeof page === 'string') return notDone([page], false);
        const done = watchOwnEdits(page);
        const problems = await changeThings(this.assistant, page, given, signal);
        this.deeds.note(done());
        return notDone(problems, problems.length < (given.cids?.length ?? 0));
      },

      undo: async () => {
        const nothing = 'There is nothing left that I could take back.';
        return (await this.deeds.takeBackLast()) ? undefined : { instead: nothing, why: nothing };
      },

      show: async ({ components, goes }) => {
        this.cards.appendCompLocateChips(components);
        const [first] = components;
        if (goes && first) await goTo(this.assistant.editor, first.cid);
        return undefined;
      },

      actions: ({ actions }) => {
        const offered = actions.filter((action) => Object.hasOwn(this.actions, action));
        const button = (action: WindowAction) =>
          html`<button class="qz-btn qzHVOActionCls" @click=${() => this.execAction(action)}>${this.actions[action]?.label}</button>`;
        if (offered.length > 0)
          this.assistant.conversation.addCard(() => html`<div class="hands-cards is-chips">${offered.map(button)}</div>`);
        return undefined;
      },

      artwork: (wanted) => {
        const offered = new OfferedArtwork(this.assistant, wanted);
        this.assistant.conversation.addCard(() => offered.draw());
        return undefined;
      },

      artifact: ({ brief }) => {
        void this.suggestArtifacts(brief);
        return undefined;
      },

      webimages: ({ images }) => {
        const pictures = new WebPictures(this.assistant, images);
        this.assistant.conversation.addCard(() => pictures.draw());
        return undefined;
      },
    };
  }

  /** What others have published for it, beside building one's own. */
  private async suggestArtifacts(brief: string): Promise<void> {
    const { editor, conversation } = this.assistant;
    const hasLibrary = !qz_main.FILEMODE && editor.hasFeature('artifactLibrary');
    const library = hasLibrary ? await editor.use('artifactLibrary') : undefined;
    const apps = (await library?.suggest(brief)) ?? [];
    const used = new Set<string>();
    const press = (id: string, work: () => unknown) => async () => {
      if ((await work()) === false) return;
      used.add(id);
      conversation.changed();
    };
    const button = (id: string, label: string, work: () => unknown) =>
      html`<button class="qz-btn" ?disabled=${used.has(id)} @click=${press(id, work)}>${label}</button>`;
    conversation.addCard(
      () =>
        html`<div class="hands-cards is-chips">
          ${apps.map(({ id, name }) => button(id, `Add “${name}”`, () => library?.installById(id)))}
          ${button('', 'Build it', () => this.buildSuggestedArtifact(brief))}
        </div>`,
    );
  }

  /** Puts an artifact where there is room, with these words ready to be sent. False where none can be made. */
  async buildSuggestedArtifact(brief: string): Promise<boolean> {
    const { editor } = this.assistant;
    if (qz_main.FILEMODE) {
      display_ActionIndicator('Artifacts are stored by the service, so they are not available in a local file.');
      return false;
    }
    const { page } = editor;
    const { width = 0, height = 0 } = (await editor.newComponent('QZ_Artifact_ID')) ?? {};
    const { x, y } = page ? (await roomFor(editor, page))(width, height) : { x: 0, y: 0 };
    const artifact = await editor.invokeComponent('QZ_Artifact_ID', 'new', x, y);
    (artifact as { openGeneratePrompt?(text: string): void } | null)?.openGeneratePrompt?.(brief);
    return artifact !== null;
  }

  /** What an answer can offer to press. */
  protected readonly actions: { readonly [Action in WindowAction]?: EditorCommand } = {};

  /** Anything else does nothing. */
  execAction(action: string): void {
    if (Object.hasOwn(this.actions, action)) this.actions[action as WindowAction]?.run(this.assistant.editor);
  }

  /** Has the service write each, and places them on this page. */
  protected async create(items: readonly PlacedItem[], signal: AbortSignal, pageId?: string): Promise<Carried> {
    const { editor, conversation } = this.assistant;
    const page = await this.pageOf(pageId);
    if (typeof page === 'string') return notDone([page], false);
    const tools = await loadAITools(editor);
    const done = watchOwnEdits(page);
    const made: QZ_Component[] = [];
    const titles: string[] = [];
    const problems: string[] = [];
    for (const item of items) {
      try {
        const envelope = await conversation.step('Drawing', item.title, () => askFor(item, signal));
        signal.throwIfAborted();
        const shown = await tools.showResults(envelope, page);
        const [first] = shown;
        if (!first) continue;
        made.push(first);
        titles.push(item.title);
        if (item.place) placeBeside(page, shown, item.place);
      } catch (error) {
        signal.throwIfAborted();
        problems.push(`${item.title}: ${(error as Error).message}`);
      }
    }
    editor.saveUnasked();
    this.deeds.note(done());
    this.noteMade(made, titles);
    return notDone(problems, made.length > 0);
  }

  /** What a model has decided, as one step. Answers only what has gone wrong: the model has said the rest. */
  async work(steps: readonly WorkStep[], signal: AbortSignal, pageId?: string): Promise<Carried> {
    const { editor, asked, askedLook } = this.assistant;
    const ground = await this.pageOf(pageId);
    if (typeof ground === 'string') return notDone([ground], false);
    const work = await carryOut(editor, ground, steps, signal, (things, page) =>
      this.showThings(
        things.map((thing) => withPack(thing, askedLook.pack)),
        page,
        signal,
      ),
    );
    const { made, titles, problems, carried, removed, isDone, takeBack, takeBackElsewhere } = work;
    this.outcome = sumUp(carried);
    this.deeds.note(async () => {
      const isBack = takeBack();
      return (await takeBackElsewhere?.()) || isBack;
    });
    if (made.length > 0) this.noteMade(made, titles);
    const pointedAt = new Set(asked.map(({ cid }) => cid));
    const gone = removed.filter(({ cid }) => !pointedAt.has(cid));
    if (gone.length > 0)
      this.showRemoved(
        gone.map(({ name }) => name),
        takeBack,
      );
    const said = notDone(problems, isDone);
    if (!isDone || ground === editor.page || typeof said === 'object') return said;
    return [`It is on the page “${ground.pageName}”.`, said].filter(Boolean).join('\n\n');
  }

  /** The page that an answer is for, or why nothing can be done there. */
  private async pageOf(eid: string | undefined): Promise<QZ_Page | string> {
    const { editor } = this.assistant;
    const page = eid === undefined ? editor.page : QZ_PagePool.getPage(eid);
    if (!page && editor.page) return `The page “${this.assistant.askedPage?.pageName ?? ''}” that you asked about has been deleted.`;
    if (page && page !== editor.page) await editor.loadPage(page);
    return obstacleIn(editor, page) ?? (page as QZ_Page);
  }

  /** New things that a model has written. */
  protected showThings(things: readonly ShowStep[], page: QZ_Page, signal: AbortSignal): Promise<Shown> {
    return showOnPages(this.assistant.editor, things, page, signal);
  }

  /** The user reads what stands in the conversation. */
  protected get isSeen(): boolean {
    return this.assistant.isOpen;
  }

  /** What a model has removed that nobody had selected stands there by name, with the way back. */
  private showRemoved(names: readonly string[], takeBack: () => boolean): void {
    const { conversation } = this.assistant;
    let isBack = false;
    const undo = () => {
      if (!takeBack()) display_ActionIndicator('This was taken back already.');
      isBack = true;
      conversation.changed();
    };
    // What has words of its own says more than the third rectangle.
    const isRepeated = (name: string) => Number(names.indexOf(name) !== names.lastIndexOf(name));
    const telling = names.toSorted((one, other) => isRepeated(one) - isRepeated(other));
    const shown = telling.slice(0, mostNames).map((name) => `“${name}”`);
    const list = new Intl.ListFormat('en').format(names.length > mostNames ? [...shown, `${names.length - mostNames} more`] : shown);
    conversation.addCard(
      () =>
        html`<div class="hands-cards is-chips hands-removed">
          <p>${isBack ? 'Back again' : 'Removed'}: ${list}</p>
          ${isBack ? nothing : html`<button class="qz-btn" @click=${undo}>Undo</button>`}
        </div>`,
    );
    if (!this.isSeen) notice(`Removed: ${list}`, { action: 'Undo', run: undo, time: 20_000 });
  }

  protected noteMade(made: readonly QZ_Component[], titles: readonly string[] = []): void {
    for (const { cid } of made) this.assistant._noteSessionCid(cid);
    // The team chat shows what was asked for there.
    if (this.assistant.handoff.isMaking) return;
    this.cards.appendPlacedLinkPill(
      made.map((component, index) => ({ cid: component.cid, type: component.NAME, label: _friendlyCompLabel(component, titles[index]) })),
    );
  }
}

/** A diagram has the shapes beside which it was asked for. */
const withPack = (thing: ShowStep, pack: string | undefined): ShowStep =>
  pack && thing.answer.aitype === 'genflow'
    ? { ...thing, answer: { ...thing.answer, data: { ...Object(thing.answer.data), pack } } }
    : thing;

/** How many of the removed components are named. */
const mostNames = 6;

/** Corrects the model's words if something was not done: they would not be true. */
const notDone = (problems: readonly string[], isDone: boolean): Carried => {
  if (problems.length === 0) return undefined;
  const why = problems.join('\n\n');
  return isDone ? `**Not all of this was done.** ${why}` : { instead: `This was not done. ${why}`, why };
};
