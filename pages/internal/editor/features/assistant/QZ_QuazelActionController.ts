import './hands.css';
import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { AssistantReply } from '#contract/ai/assistant.ts';
import type { PlannedItem, WindowAction, WindowCall, WindowCalls } from '#contract/ai/hands.ts';
import { thingOf } from '#contract/ai/things.ts';
import type { Command } from '../../canvas/input/command.ts';
import { kindTitleOf } from '../../components/base/layers.ts';
import { aiTools } from '../../generating/ai-tools.ts';
import { askFor, type Wanted } from '../../generating/batch/ask-for.ts';
import { changeComponents, withoutContents } from '../../generating/change-content.ts';
import { obstacleIn } from '../../generating/obstacle.ts';
import { fitToScreen, linkScreens } from '../../generating/screens/screen-pages.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { AssistantController } from './AssistantController.ts';
import { _friendlyCompLabel, ComponentCards } from './component-cards.ts';
import { OfferedArtwork } from './OfferedArtwork.ts';
import { WebPictures } from './WebPictures.ts';

type Reply = AssistantReply & { readonly function: WindowCall };

/** Carries out one call. What it answers stands in the conversation. */
type Carry<Result> = (result: Result, signal: AbortSignal) => Promise<string | undefined> | string | undefined;

/** Does in this window what the service's answers ask for. */
export class QZ_QuazelActionController<Assistant extends AssistantController = AssistantController> {
  readonly cards: ComponentCards;

  constructor(protected readonly assistant: Assistant) {
    this.cards = new ComponentCards(assistant);
  }

  /** A call that this window does not know ends without a word. */
  async execFunction({ function: { name, result } }: Reply, signal: AbortSignal): Promise<string | undefined> {
    const carry = Object.hasOwn(this.calls, name) ? (this.calls[name as keyof WindowCalls] as Carry<unknown>) : undefined;
    const { askedSkill, askedBrand: brand, askedLook: look } = this.assistant;
    const instructions = askedSkill?.systemPrompt;
    return carry?.({ ...Object(result), brand, look, ...(instructions && { instructions }) }, signal);
  }

  /** The user asks something else: what is open in the conversation is out of play. */
  supersede(): void {}

  protected get calls(): { readonly [Name in keyof WindowCalls]?: Carry<WindowCalls[Name]> } {
    return {
      create: ({ items, ...material }, signal) =>
        this.create(
          items.map((item) => ({ ...item, ...material })),
          signal,
        ),

      change: async ({ words, instructions, brand }, signal) => {
        const { asked, editor } = this.assistant;
        const components = withoutContents(asked.filter(({ onPage }) => onPage));
        const [only, other] = components;
        const obstacle = obstacleIn(editor);
        if (obstacle || !only) return obstacle ?? 'There is nothing here that I can change.';
        const name = (things: readonly QZ_Component[]) =>
          things.length === 1 ? `the ${kindTitleOf(things[0] as QZ_Component).toLowerCase()}` : `${things.length} things`;
        const answer = await this.assistant.conversation.step('Changing', name(components), () =>
          changeComponents(components, words, { ...brand, ...(instructions && { instructions }) }, signal),
        );
        // Meanwhile others may have deleted it, or taken the right to edit from the user.
        if (!editor.EDITOR) return obstacleIn(editor);
        const left = components.filter(({ onPage }) => onPage);
        if (left.length === 0) return 'What was selected is no longer here.';
        // Of several the wish may have been about one.
        const { made = [] } = (answer ?? {}) as { readonly made?: readonly QZ_Component[] };
        const changed = other && made.length > 0 ? made : left;
        this.noteMade(changed.slice(0, 1));
        return `I have changed ${name(changed)}.`;
      },

      show: ({ components }) => {
        this.cards.appendCompLocateChips(components);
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

  /** Puts an artifact where the user looks, with these words ready to be sent. False where none can be made. */
  async buildSuggestedArtifact(brief: string): Promise<boolean> {
    const { editor } = this.assistant;
    if (qz_main.FILEMODE) {
      display_ActionIndicator('Artifacts are stored by the service, so they are not available in a local file.');
      return false;
    }
    const { offsetXPos, offsetYPos } = (await editor.use('componentList'))?.getViewportCenterOffsets() ?? { offsetXPos: 0, offsetYPos: 0 };
    const { width = 0, height = 0 } = (await editor.newComponent('QZ_Artifact_ID')) ?? {};
    const [x, y] = [Math.round(offsetXPos - width / 2), Math.round(offsetYPos - height / 2)];
    const artifact = await editor.invokeComponent('QZ_Artifact_ID', 'new', x, y);
    (artifact as { openGeneratePrompt?(text: string): void } | null)?.openGeneratePrompt?.(brief);
    return artifact !== null;
  }

  /** What an answer can offer to press. */
  protected readonly actions: { readonly [Action in WindowAction]?: Command } = {};

  /** Anything else does nothing. */
  execAction(action: string): void {
    if (Object.hasOwn(this.actions, action)) this.actions[action as WindowAction]?.run(this.assistant.editor);
  }

  /** Each on a page of its own where there are several and the user may add pages, the first on this one if that is blank; or else all on this one. */
  protected async create(items: readonly Wanted[], signal: AbortSignal): Promise<string | undefined> {
    const { editor, conversation } = this.assistant;
    const { page } = editor;
    const obstacle = obstacleIn(editor);
    if (obstacle || !page) return obstacle;
    const tools = await aiTools(editor);
    const pages = items.length > 1 && editor.rights.mayChangeSiteMap ? await editor.use('pageController') : null;
    const made: QZ_Component[] = [];
    const titles: string[] = [];
    const problems: string[] = [];
    const screens: { name: string; page: QZ_Page }[] = [];
    const menu = items.filter(({ kind }) => kind === 'screen').map(({ title }) => title);
    let isBlank = page.childComponents.size() === 0;
    const pageFor = async ({ title }: Wanted) => {
      if (!pages || !isBlank) return pages?.addNamedPage(title);
      isBlank = false;
      await pages.renamePage(page, title);
      return page;
    };
    const make = async (item: Wanted) => {
      try {
        // Screens of one application have one menu, by which they are linked.
        const isOneOfSeveral = item.kind === 'screen' && menu.length > 1;
        const wanted = isOneOfSeveral ? { ...item, brief: `${item.brief}. Its menu: ${menu.join(', ')}` } : item;
        const envelope = await conversation.step('Drawing', item.title, () => askFor(wanted, signal));
        signal.throwIfAborted();
        const target = (await pageFor(item)) ?? page;
        const isForItself = item.kind === 'screen' && target.childComponents.size() === 0;
        const [first] = await tools.showResults(envelope, target);
        if (!first) return;
        if (isForItself) {
          fitToScreen(editor, target);
          screens.push({ name: item.title, page: target });
        }
        made.push(first);
        titles.push(item.title);
      } catch (error) {
        signal.throwIfAborted();
        problems.push(`${item.title}: ${(error as Error).message}`);
      }
    };
    // One after the other, so that the pages stand in the order of the request.
    for (const item of items) await make(item);
    linkScreens(screens);
    void editor.saveProject();
    this.noteMade(made, titles);
    return [saidOf(items, made.length, Boolean(pages)), ...problems].filter(Boolean).join('\n\n');
  }

  protected noteMade(made: readonly QZ_Component[], titles: readonly string[] = []): void {
    for (const { cid } of made) this.assistant._noteSessionCid(cid);
    this.cards.appendPlacedLinkPill(
      made.map((component, index) => ({ cid: component.cid, type: component.NAME, label: _friendlyCompLabel(component, titles[index]) })),
    );
  }
}

function saidOf(items: readonly PlannedItem[], count: number, areOnPages: boolean): string {
  const [only] = items;
  if (count === 0) return '';
  if (items.length === 1 && only) {
    const thing = thingOf(only.kind).label.replace(/^[A-Z]/, (letter) => letter.toLowerCase());
    return `Here ${/^\w+s\b/.test(thing) ? 'are' : 'is'} your ${thing}.`;
  }
  return areOnPages ? `I have made ${count} new pages.` : `I have made ${count} things.`;
}
