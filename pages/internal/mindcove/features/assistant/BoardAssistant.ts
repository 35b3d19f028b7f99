import { html, nothing } from 'lit';
import type { WindowCalls, Wish } from '../../../../../contract/ai/hands.ts';
import type { Handoff as HandoffMessage } from '../../../../../contract/rooms/chat.ts';
import { icon } from '../../../common/icons.ts';
import { tellProblem } from '../../../common/problems.ts';
import type { QZ_Image } from '../../../common/records/QZ_Image.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { pickFiles } from '../../../common/utils/pick-files.ts';
import { toolButton } from '../../../common/widgets/controls.ts';
import type { MenuItem } from '../../../common/widgets/menu.ts';
import { displayTitleOf, kindTitleOf, writtenText } from '../../../editor/components/base/layers.ts';
import { AssistantController } from '../../../editor/features/assistant/AssistantController.ts';
import { nameOfFile, pictureFields } from '../../../editor/features/assistant/attaching.ts';
import type { QZ_QuazelActionController } from '../../../editor/features/assistant/QZ_QuazelActionController.ts';
import { componentsIn, targetOf } from '../../../editor/generating/about.ts';
import { isGroup } from '../../../editor/model/PropertyStore.ts';
import type { QZ_Component } from '../../../editor/model/QZ_Component.ts';
import { type Drawn, type Follower, followers } from '../../../editor/model/render-queue.ts';
import type { Context } from '../../../subjects/assistant/Conversation.ts';
import { QZ_AIAttachWidget, tooLarge } from '../../../subjects/assistant/QZ_AIAttachWidget.ts';
import { documentTypes, readDocument } from '../../../subjects/assistant/read-document.ts';
import { TypeExplorer } from '../../../subjects/assistant/TypeExplorer.ts';
import type { Skill } from '../../../subjects/skills/skill.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { Handoff } from './Handoff.ts';
import { helpItems } from './help.ts';
import type { Chosen, IntakeAnswer } from './IntakeForm.ts';

/** Asks for an answer that draws on the web. */
const { WEB_SEARCH_TOKEN: webSearchToken } = QZ_AIAttachWidget;

/** Veka beside a board: a conversation can be pinned to one component, and cards offer what can be made. */
export class BoardAssistant extends AssistantController<BoardController> implements Follower {
  protected override readonly greeting = 'About this board, what is selected on it, or anything else.';
  readonly handoff = new Handoff(this.editor);
  private readonly explorer = new TypeExplorer((words) => this.openWithPrompt(words));
  private showsTypes: boolean | undefined;
  private scopedCid = '';
  /** The user has answered the questions that come before a plan. */
  private hasAnswered = false;
  /** For what is made next. */
  logo: QZ_Image | undefined;
  /** Chosen with the answers, for what they lead to. */
  private intakeSkill: Skill | undefined;
  /** Whether to draw pictures, as the user has just chosen. It goes with the next question. */
  pendingImageChoice: boolean | undefined;
  /** That of the last question. */
  imageChoice: boolean | undefined;

  constructor(editor: BoardController) {
    super(editor);
    followers.add(this);
    editor.lifetime.addEventListener('abort', () => followers.delete(this));
  }

  /** The chip names the pinned component, whose words others may change, and which they may delete. */
  get followed(): readonly Drawn[] {
    const { page } = this.editor;
    return this.scopedCid && page ? [page, this.getScopedComponent() ?? page] : [];
  }

  /** The component that the conversation is about. */
  getScopedComponent(): QZ_Component | null {
    return this.scopedCid ? this.editor.getComponentByCId(this.scopedCid) : null;
  }

  override setComponentScope(component: QZ_Component | null): void {
    this.scopedCid = component?.cid ?? '';
    if (component) this.openChat();
    this.view.renderNow();
  }

  /** Goes on with what was asked, now that the user has said more about it. */
  askWithAnswers(words: string, answers: readonly IntakeAnswer[], { logo, skill, brand }: Chosen = {}): boolean {
    if (this.conversation.isBusy) {
      display_ActionIndicator('Veka is still answering. Try again in a moment.');
      return false;
    }
    Object.assign(this, { hasAnswered: true, logo, intakeSkill: skill });
    qz_main.brandKitController?.answerWith(brand, logo);
    return this.ask([words, ...answers.map(({ label, value }) => `${label}: ${value}`)].join('\n'));
  }

  protected override async context(words: string, isKnownToBeAbout: boolean): Promise<Context> {
    const { hasAnswered: skipIntake, pendingImageChoice: imageChoice } = this;
    Object.assign(this, { hasAnswered: false, pendingImageChoice: undefined, imageChoice });
    const chosen = { ...(skipIntake && { skipIntake }), ...(imageChoice !== undefined && { imageChoice }) };
    try {
      return { ...(await super.context(words, isKnownToBeAbout)), ...chosen };
    } finally {
      this.intakeSkill = undefined;
    }
  }

  protected override get skillOfTurn(): Skill | null {
    return this.intakeSkill ?? super.skillOfTurn;
  }

  protected override async loadActions(): Promise<QZ_QuazelActionController> {
    const { BoardActions } = await import('./BoardActions.ts');
    return new BoardActions(this);
  }

  protected override get abilities(): readonly Wish[] {
    const abilities = super.abilities;
    return abilities.includes('create') ? [...abilities, 'plan'] : abilities;
  }

  get _vekaTurnActive(): boolean {
    return this.conversation.isBusy;
  }

  override openWithPrompt(words?: string): void {
    this.setComponentScope(null);
    super.openWithPrompt(words);
  }

  override openAndSendMessage(words: string, options?: { scrollToStart?: boolean; isAboutSelection?: boolean }): void {
    this.setComponentScope(null);
    super.openAndSendMessage(words, options);
  }

  /** A component that Veka has placed. */
  _noteSessionCid(cid: string): void {
    this.handoff.note(cid);
  }

  /** What somebody has asked for in the team chat is made here, and reported there. */
  async followHandoff({ handoff, state, functions = [] }: HandoffMessage): Promise<void> {
    if (state === 'start') {
      this.handoff.begin(handoff);
      return;
    }
    try {
      for (const call of functions) {
        // Places that were found are shown where somebody asked for them.
        if (call.name === 'show') for (const { cid } of (call.result as WindowCalls['show']).components) this.handoff.note(cid);
        else await (await this.actions()).execFunction({ function: call }, this.editor.lifetime);
      }
    } catch (error) {
      tellProblem(error);
    } finally {
      this.handoff.end(handoff);
    }
  }

  override exitChatMode(): void {
    super.exitChatMode();
    // Another has the dock: what was pinned in this conversation is out of play.
    if (this.editor.dockAgent) this.setComponentScope(null);
  }

  override resetMemorySession(): void {
    super.resetMemorySession();
    this.setComponentScope(null);
  }

  protected override get selectedComponents(): QZ_Component[] {
    const selected = componentsIn(this.editor.selectedItems, { withGroupsAround: false });
    const scoped = this.getScopedComponent();
    return scoped && !selected.includes(scoped) ? [scoped, ...selected] : selected;
  }

  /** Of several nobody knows which one is meant. */
  protected override get target() {
    const scoped = this.getScopedComponent();
    const { selectedItems: items } = this.editor;
    return targetOf(scoped ? [scoped] : items.length === 1 ? items.flatMap((item) => (isGroup(item) ? [] : item)) : []);
  }

  /** Whoever has pinned the conversation to a component means that. */
  protected override async isAboutSelection(words: string): Promise<boolean> {
    return this.getScopedComponent() !== null || super.isAboutSelection(words);
  }

  protected override get attachItems(): MenuItem[] {
    const attachPicture = async (name: 'photo' | 'camera') => {
      const [file] = await pickFiles({ accept: 'image/*' });
      const refusal = file && (file.type.startsWith('image/') ? tooLarge(file) : 'Please select an image file');
      if (refusal) display_ActionIndicator(refusal);
      else if (file) this.attach({ icon: name, name: nameOfFile(file), fields: pictureFields(this, file) });
    };
    const attachDocument = async () => {
      const [file] = await pickFiles({ accept: documentTypes });
      if (!file) return;
      const refusal = tooLarge(file);
      if (refusal) return void display_ActionIndicator(refusal);
      const fields = async (userPrompt: string, { step }: typeof this.conversation) => {
        const text = await step.call(this.conversation, 'Reading', file.name, () => readDocument(file));
        return { question: `${userPrompt}\n\n${text}`, userPrompt };
      };
      this.attach({ icon: 'file-text', name: nameOfFile(file), fields });
    };
    return [
      {
        label: 'Add document',
        hint: 'Meeting notes, PRDs and transcripts',
        icon: 'file-text',
        run: () => void attachDocument(),
      },
      {
        label: 'Add image',
        hint: 'Screenshots, handwritten notes and diagrams',
        icon: 'photo',
        run: () => void attachPicture('photo'),
      },
      { label: 'Add whiteboard photo', hint: 'Photos of real whiteboards', icon: 'camera', run: () => void attachPicture('camera') },
      'line',
      { label: 'How files become boards', icon: 'info-circle', items: helpItems },
    ];
  }

  protected override composerTools(): unknown {
    const toggle = () => {
      this.showsTypes = !this.areTypesShown;
      this.view.renderNow();
    };
    return [
      super.composerTools(),
      toolButton('Search the web', 'world', () => this.view.append(webSearchToken)),
      html`<button class="qz-tool" aria-label="What Veka can make" aria-pressed=${this.areTypesShown} @click=${toggle}>${icon('category')}</button>`,
    ];
  }

  protected override overComposer(): unknown {
    return this.areTypesShown ? this.explorer.element : nothing;
  }

  protected override attached(): unknown {
    const scoped = this.getScopedComponent();
    if (!scoped) return super.attached();
    const locate = () => this.editor.flyToComp(scoped);
    return [
      html`<span class="qz-tag assistant-attached" id="qzVekaScopeRow">
        <button class="assistant-scope" title="Click to locate this component on the board" @click=${locate}>
          ${icon('focus-2')}<span class="qz-clip">Scope: ${scopeLabel(scoped)}</span>
        </button>
        <button class="qz-tool is-small" aria-label="Remove scope" @click=${() => this.setComponentScope(null)}>${icon('x')}</button>
      </span>`,
      super.attached(),
    ];
  }

  /** Until the first question they are there unasked. */
  private get areTypesShown(): boolean {
    return this.showsTypes ?? this.conversation.entries.length === 0;
  }
}

/** The kind, and the beginning of what the component calls itself. */
export function scopeLabel(component: QZ_Component): string {
  const [kind, title] = [kindTitleOf(component), displayTitleOf(component) || writtenText(component).trim()];
  return title ? `${kind}: ${title.slice(0, 60)}` : kind;
}
