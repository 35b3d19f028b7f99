/*
 * Draws a board widget with a prompt field, hands what is typed to generate, and keeps a history
 * of generations as JSON in a property. Drawing goes from content to prompt; Enter or the Generate
 * button goes to send, which registers its AbortController in jobs so that drawings meanwhile
 * offer Cancel. Settings are changed through set as undo steps, while the model picked for the
 * next request and the wish for images stay on the instance. The output types are loaded once for
 * the module, and a box redraws when they arrive.
 */
import { cutText } from '#contract/cut-text.ts';
import type { WrittenTogether } from '#editor/model/sharing/merge.ts';
import './prompt-box.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { isPromptTooLong, localAIConnected, offersAI, requireAI } from '#common/utils/ai.ts';
import { counted } from '#common/utils/amounts.ts';
import { lightenColor } from '#common/utils/colours.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { focusCanvas, restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { confirm } from '#common/widgets/questions.ts';
import { anyLabel, anything, type OutputType } from '#contract/skills.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { QZ_AIAttachWidget } from '#subjects/assistant/QZ_AIAttachWidget.ts';
import { iconPicture } from '#subjects/skills/icon-picture.ts';
import { loadOutputTypes } from '#subjects/skills/skill.ts';
import { jobs, outputIcon } from '../../base/converting.ts';
import { toolButton, withProperties } from '../../base/kind.ts';
import { Owned, owned } from '../base/Owned.ts';
import { action, leaveUndoToBoard } from '../base/parts.ts';
import { getCurrentUserId, getMemberName, isAnonymous } from '../base/people.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { configurePromptBox } from './configure.ts';
import { generate } from './generate.ts';
import { getTimeAgo, newGenerationId, type PromptGeneration, readHistory } from './history.ts';
import { getModelLabel, type ModelProperty, modelPropertyFor, offeredModels } from './models.ts';
import { _sanitizeSystemPrompt } from './system-prompt.ts';
import { browse, submit } from './templates.ts';

/**
 * The properties of a box with their defaults, which also give set its type. An empty model means
 * the automatic choice, and the history is a JSON string that is read through the history getter.
 */
const promptBox = {
  text: '',
  titleIcon: '',
  systemPrompt: '',
  outputType: anything as string,
  placeholderText: '',
  showModelSelect: false,
  modelType: '',
  imageModelType: '',
  audioModelType: '',
  videoModelType: '',
  threeDModelType: '',
  enableAttachments: false,
  historyJson: '[]',
  esize: { width: 420, height: 230 },
};

/** What skills can make. It is asked for once. */
let types: Readonly<Record<string, OutputType>> = {};
/**
 * Holds the promise and not the result, so boxes that enter while the types are still loading wait
 * for the same request.
 */
let loading: Promise<unknown> | undefined;

/** A prompt that everybody can use again: whoever types into it gets something of its type beside it. */
export class QZ_AIPromptBox_ID extends withProperties(Owned, promptBox, owned) implements WrittenTogether {
  override readonly kindTitle = 'AI Prompt Box';
  override readonly mergedTexts = ['historyJson'];
  readonly writtenText = 'systemPrompt';
  readonly generating = { noun: 'prompt box', onlyConverts: true };
  /** What the user's own agent makes next gets pictures. */
  withImages = false;
  /**
   * The pick of this user for coming requests. It is no property of the box, so picking makes no
   * undo step. The prop beside the id tells which kind of output it was picked for.
   */
  private chosenModel: { readonly prop: ModelProperty; readonly id: string } | undefined;
  /**
   * These two elements live as long as the box and are put into each drawing anew, so what the
   * attachment widget has mounted in them outlasts a redraw.
   */
  private readonly attaching = document.createElement('span');
  private readonly attached = document.createElement('span');
  private attachments: QZ_AIAttachWidget | undefined;

  override get MODIFYAI(): boolean {
    return false;
  }

  override get CONVERTAI(): boolean {
    return true;
  }

  override prepare(): void {
    // A box with an empty title gets the name of its kind before the base class prepares it.
    this.text ||= this.kindTitle;
    super.prepare();
  }

  override ownInInstance(): readonly string[] {
    return ['historyJson', ...Object.keys(owned)];
  }

  /** One undo step. Instructions lose what would talk the model out of its rules. */
  set(values: Partial<typeof promptBox>): void {
    const { systemPrompt } = values;
    // The system prompt is added only when it was passed, as otherwise a change of the title would
    // overwrite it. An empty string is passed on, so instructions can be cleared.
    const cleaned = { ...values, ...(systemPrompt !== undefined && { systemPrompt: _sanitizeSystemPrompt(systemPrompt) }) };
    // Does nothing for a box that has left the page or may not be edited, which dialogs that are
    // still open rely on.
    if (this.onPage && this.canEdit) this.edit(() => Object.assign(this, cleaned));
  }

  /** Opens the skills: to take over the settings of one, or to make one of this box. */
  _openTemplatesDialog(mode: 'browse' | 'submit'): Promise<void> {
    return mode === 'browse' ? browse(this) : submit(this);
  }

  /** The prompt box as a skill for coding agents. */
  get asSkill() {
    const { text, systemPrompt, placeholderText, titleIcon } = this;
    const outputType = this.outputType || anything;
    return { name: text || 'AI Prompt Box', description: text, systemPrompt, outputType, placeholderText, titleIcon, tags: '' };
  }

  /** An icon of the libraries, or one that was uploaded. */
  sendIcon(titleIcon: string): void {
    // An empty address is ignored here; taking the icon away is left to removeTitleIcon.
    if (titleIcon) this.set({ titleIcon });
  }

  removeTitleIcon(): void {
    this.set({ titleIcon: '' });
  }

  /**
   * Appends, so the history runs from old to new. Without a known user the id is empty, which the
   * history menu shows as “Unknown”.
   */
  addHistoryRecord(prompt: string, outputType: string, generatedEid: string): void {
    const timestamp = Date.now();
    const record = { id: newGenerationId(timestamp), prompt, userId: getCurrentUserId() ?? '', timestamp, outputType, generatedEid };
    this.saveHistory([...this.history, record]);
  }

  /** One undo step, which leaves the box selected; none when nothing changes. */
  saveHistory(history: readonly PromptGeneration[]): void {
    const historyJson = JSON.stringify(history);
    QZ_ChangeManager.edit(
      [this],
      () => {
        this.historyJson = historyJson;
      },
      { reselect: true },
    );
  }

  async resetGenerations(): Promise<void> {
    if (!this.isOwner()) return display_ActionIndicator('Only the owner can reset generations');
    if (!(await confirm('Are you sure you want to reset all generations?', { action: 'Reset', danger: true }))) return;
    // Asked again, because the right to edit may have been lost while the question was open.
    if (!this.canEdit) return;
    this.saveHistory([]);
    display_ActionIndicator('Generations have been reset');
  }

  navigateToComponent(eid: string): void {
    const { editor } = this;
    // A record without an id of its result ends here without a word; an id that is no longer on
    // the board gets a notice below.
    if (!eid || !editor) return;
    const component = editor.getComponentById(eid);
    if (component) {
      editor.selectItems([component]);
      editor.scrollToComponent(component);
      focusCanvas(this.element);
    }
    display_ActionIndicator(component ? 'Navigated to component' : 'Component not found on canvas');
  }

  /** The model for the next request, by the name of its property. */
  getActiveModelInfo(): { readonly prop: ModelProperty; readonly id: string } {
    const prop = modelPropertyFor(this.outputType);
    // A pick counts only for the property it was made for. If a model was picked under modelType
    // and the box is then set to a type that uses imageModelType, the pick is passed over and the
    // stored imageModelType applies.
    return this.chosenModel?.prop === prop ? this.chosenModel : { prop, id: this[prop] };
  }

  get generatedContent() {
    const { text, systemPrompt, outputType } = this;
    return { title: text, instructions: systemPrompt, outputType };
  }

  override getSaidContent(): string {
    return [this.text, this.systemPrompt].filter(Boolean).join('\n');
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    const data = `${this.text} : system prompt: ${this.systemPrompt}, output type: ${this.outputType}`;
    // A blank prompt gives an empty string, so the sentence about using it is left out of the
    // request.
    const own = prompt.trim() && ` use this prompt while converting: '${prompt}' `;
    return `Convert it to ${toCompName} ${own} from this existing AI Prompt Box data: '${data}' `;
  }

  override enter(layer: HTMLElement): void {
    super.enter(layer);
    // Visitors of a public board and boards opened from a file load neither models nor types;
    // labelOf then makes do with the keys.
    if (qz_main.PUBLIC || qz_main.FILEMODE) return;
    // Only a visible model button with a stored model needs this second drawing, once the offered
    // models have arrived.
    if (this.showModelSelect && this.getActiveModelInfo().id) void offeredModels().then(() => this.render());
    loading ??= loadOutputTypes().then((loaded) => {
      types = loaded;
    });
    // Stands outside the assignment above, so that a box which finds the types already loading, or
    // loaded, is redrawn as well.
    void loading.then(() => this.render());
  }

  protected content(): unknown {
    const { canEdit, history } = this;
    const sign = this.titleIcon ? html`<span class="prompt-box-icon">${iconPicture(this.titleIcon)}</span>` : nothing;
    const isInFile = globalThis.qz_main?.FILEMODE === true;
    // In a board opened from a file the prompt field appears only if AI is on offer there;
    // otherwise a note takes its place.
    const canAsk = !isInFile || offersAI();
    const settings = canEdit && !isInFile ? action('Configure', 'settings', () => configurePromptBox(this)) : nothing;
    const counter = counted(history.length, 'generation');
    return html`${this.heading(settings, sign)}
      ${canAsk ? this.prompt() : html`<p class="widget-quiet">${needsService}</p>`}
      <footer class="widget-foot prompt-box-foot">
        <span class="qz-clip">${labelOf(this.outputType)}</span>
        ${
          history.length > 0 && !isAnonymous()
            ? html`<button class="widget-link" aria-haspopup="menu" @click=${({ currentTarget }: Event) => this.openHistory(currentTarget as HTMLElement)}>${counter}</button>`
            : html`<span>${counter}</span>`
        }
      </footer>`;
  }

  private get field(): HTMLTextAreaElement | null {
    // Looked up at each use, since the field is missing while content shows the note instead of
    // the prompt.
    return this.element.querySelector('textarea');
  }

  focusField(): void {
    this.field?.focus({ preventScroll: true });
  }

  get history(): readonly PromptGeneration[] {
    return readHistory(this.historyJson);
  }

  /** What somebody types stays in the field through later drawings. */
  private prompt(): TemplateResult {
    const { canEdit } = this;
    const job = jobs.get(this);
    // Once the selector is switched off, a pick could no longer be seen or undone, so it is
    // dropped and the stored model applies again.
    if (!this.showModelSelect) this.chosenModel = undefined;
    if (this.enableAttachments && canEdit) this.mountAttachments();
    const cancel = () => {
      // Only signals the abort. The job is removed by the finally block in send, and until then
      // the box still counts as generating.
      job?.abort();
      this.focusField();
    };
    const press = (event: KeyboardEvent) => {
      leaveUndoToBoard(event);
      // Enter sends and Shift+Enter makes a new line. Escape gives the focus back to the canvas.
      const isEnter = event.key === 'Enter' && !event.shiftKey;
      if (!(isEnter || event.key === 'Escape')) return;
      event.preventDefault();
      if (isEnter) void this.send();
      else focusCanvas(event.currentTarget as HTMLElement);
    };
    // The textarea has no binding for its value, so lit leaves the typed words alone. Code that
    // needs them reads and writes the element itself.
    return html`<div class="prompt-box-prompt">
      <textarea class="widget-field" dir="auto" aria-label="Prompt" placeholder=${globalThis.qz_main?.aiConnectorsController?.hintOf(this.eid) || this.placeholderText || 'Type a prompt'} ?disabled=${!canEdit}
        @keydown=${press} @focus=${restShortcuts} @blur=${wakeShortcuts}></textarea>
      ${
        canEdit
          ? html`<div class="prompt-box-tools">
              ${this.enableAttachments ? [this.attaching, this.attached] : nothing}${this.showModelSelect ? this.modelButton() : nothing}${this.imagesTick()}
              ${globalThis.qz_main?.brandKitController?.promptPill(this, () => this.focusField())}
              ${this.connections()}
              <span class="qz-grow"></span>
              ${
                job
                  ? html`<span class="widget-quiet" role="status">Generating</span>${action('Cancel', 'player-stop', cancel)}`
                  : html`<button class="widget-button prompt-box-send" aria-label="Generate" @click=${() => this.send()}>${icon('arrow-up')}</button>`
              }
            </div>`
          : nothing
      }
    </div>`;
  }

  /** The app that this prompt draws on, or the way to one. */
  private connections(): unknown {
    const { editor, eid } = this;
    if (!globalThis.qz_main?.rtc || !editor?.hasFeature('aiConnectorsController')) return nothing;
    const { aiConnectorsController: connectors } = qz_main;
    if (connectors?.activeApp(eid)) return connectors.pill(eid, () => this.focusField());
    const inject = (prompt: string) => {
      const { field } = this;
      // When the controller suggests nothing, the prompt replaces the content of the field.
      if (field) field.value = qz_main.aiConnectorsController?.suggested(field.value, prompt) ?? prompt;
      this.focusField();
    };
    const open = async () =>
      (await editor.use('aiConnectorsController'))?.openFor({
        id: eid,
        // The redraw lets the pill of the chosen app take the place of the button.
        onApply: () => this.render(),
        onInjectPrompt: inject,
      });
    return action('Connections', 'plug', open);
  }

  private mountAttachments(): void {
    const { attaching: buttonContainer, attached: indicatorContainer } = this;
    const input = () => this.field;
    // The widget is made once and keeps its pending file; mount runs at each drawing that offers
    // attachments.
    this.attachments ??= new QZ_AIAttachWidget({ buttonContainer, indicatorContainer, input, features: { attachFiles: true } });
    this.attachments.mount();
  }

  /** An agent of the user's own leaves pictures to the service, and only draws them when that is wanted. */
  private imagesTick(): unknown {
    if (!localAIConnected() || globalThis.qz_main?.FILEMODE) return nothing;
    const write = (value: boolean) => {
      this.withImages = value;
      this.render();
    };
    return checkBox('Generate images', { value: this.withImages, write });
  }

  private modelButton(): TemplateResult {
    if (localAIConnected()) return html`<span class="qz-tag">${icon('robot')}Local agent</span>`;
    const { prop, id } = this.getActiveModelInfo();
    // Takes currentTarget out at once, because the browser clears it on the event before the
    // awaits below are over.
    const open = async ({ currentTarget }: Event) => {
      const { [prop]: models = [] } = await offeredModels();
      const agent = await this.editor?.use('agentBridgeController');
      const choose = (model: string) => {
        this.chosenModel = { prop, id: model };
        this.focusField();
        this.render();
      };
      // The empty model comes first in the menu and stands for the automatic choice, so it is the
      // one checked when no model is stored or picked.
      const item = (model: string) => ({ label: getModelLabel(model), checked: model === id, run: () => choose(model) });
      const connect = { label: 'Connect your own agent…', icon: 'robot', run: () => agent?.headerToggleHandler() } as const;
      openMenu(currentTarget as HTMLElement, [...['', ...models].map(item), ...(agent ? (['line', connect] as const) : [])]);
    };
    return html`<button class="widget-button prompt-box-model" aria-label="Model" aria-haspopup="menu" @click=${open}>
      <span class="qz-clip">${getModelLabel(id).replace(' (Best for task)', '')}</span>${icon('chevron-down')}
    </button>`;
  }

  private openHistory(anchor: HTMLElement): void {
    // Newest first. toReversed makes a copy, so the order of the history itself is untouched.
    const items = this.history.toReversed().map(({ prompt, userId, timestamp, outputType, generatedEid }) => {
      const by = userId ? getMemberName(userId) : 'Unknown';
      const hint = [labelOf(outputType), by, getTimeAgo(timestamp)].join(' · ');
      const icon = outputIcon(types[outputType]);
      // A prompt of 60 characters keeps its full label; from 61 on it is cut to 58 and gets an
      // ellipsis.
      return {
        icon,
        label: prompt.length > 60 ? `${cutText(prompt, 58)}…` : prompt,
        hint,
        run: () => this.navigateToComponent(generatedEid),
      };
    });
    // Offered to those who can edit, though resetGenerations goes on to demand the owner.
    const reset: MenuItem = this.canEdit && {
      ...({ label: 'Reset generations', icon: 'restore', danger: true } as const),
      run: () => void this.resetGenerations(),
    };
    openMenu(anchor, [...items, 'line', reset]);
  }

  /** Words that had no answer come back, unless others stand there by then. */
  private async send(): Promise<void> {
    const { field } = this;
    const prompt = field?.value.trim() ?? '';
    // The next words may come at once.
    this.focusField();
    const needsModel = modelPropertyFor(this.outputType) === 'modelType';
    // One job at a time for each box. Nothing is awaited between this check and jobs.set, so a
    // quick second Enter cannot slip through.
    if (!field || !this.canEdit || jobs.has(this) || isPromptTooLong(prompt) || !requireAI(needsModel)) return;
    if (!prompt) return display_ActionIndicator('Prompt cannot be empty.');
    const job = new AbortController();
    // Remembered before the wait, so that afterwards the same attachment can be told from one
    // added meanwhile.
    const pending = this.enableAttachments ? this.attachments?.getPending() : undefined;
    jobs.set(this, job);
    // Emptied before the answer comes, to make room for the next prompt. From here on the words
    // exist only in prompt, which the catch block needs.
    field.value = '';
    this.render();
    try {
      await generate(this, prompt, pending?.file, job.signal);
      // Another may have been attached for the next request.
      if (pending && this.attachments?.getPending() === pending) this.attachments.clearPending();
    } catch (error) {
      tellProblem(error);
      // If the request for “a poem” fails and the field is still empty, “a poem” returns; if “a
      // song” has been typed by then, that stays.
      field.value ||= prompt;
    } finally {
      // The job has to go before the redraw, or the box would be drawn with Cancel again. This
      // runs after success, failure and abort alike.
      jobs.delete(this);
      this.render();
    }
  }
}

const needsService = 'A prompt box asks the AI of the service. Open this board in a workspace to use it.';

/** The name of a type. Until the types are known, and for visitors, their keys say enough. */
function labelOf(outputType: string): string {
  // An empty type counts as anything. An unknown key is made readable: 'mind_map' becomes “Mind
  // map”.
  if (!outputType || outputType === anything) return anyLabel;
  const words = outputType.replaceAll('_', ' ');
  return types[outputType]?.label ?? words.charAt(0).toUpperCase() + words.slice(1);
}

/**
 * The toolbar for selected boxes. Colour and border act on the whole selection; the dialogs work
 * on one box and are offered only when exactly one is selected, outside boards opened from a file.
 */
export class QZ_AIPromptBox_IDQuickSettings extends WidgetToolbar<QZ_AIPromptBox_ID> {
  override controls() {
    const [box] = this.components;
    const tint = (color: string) => lightenColor(color, 90);
    return [
      this.accent((each, color) => Object.assign(each, { fillColors: [tint(color), tint(color)] })),
      this.borderToggle(),
      ...(this.components.length === 1 && box && !qz_main.FILEMODE
        ? [
            toolButton('Configure', 'settings', () => configurePromptBox(box)),
            toolButton('Take the settings of a skill', 'wand', () => box._openTemplatesDialog('browse')),
            toolButton('Submit as a skill', 'upload', () => box._openTemplatesDialog('submit')),
          ]
        : []),
    ];
  }
}

export const QZ_AIPromptBox_IDSettings = panelWith(QZ_AIPromptBox_IDQuickSettings);
