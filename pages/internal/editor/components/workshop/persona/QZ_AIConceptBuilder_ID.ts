/*
 * Puts an AI persona on the board: its description and settings are properties of the widget,
 * while its conversation is held by the persona controller, which is loaded on demand. Until a
 * persona is picked the widget offers the library or a dialog, and afterwards it shows a head with
 * the chat or, where it is not live, the biography. Most changes pass through `set`, which writes
 * them as an edit on a page or hands them to `keep` for a persona without one. The remote memory
 * is addressed by `cid` together with `sharedMemory`.
 */
import './persona.css';
import { html, nothing, type TemplateResult } from 'lit';
import { fontFamilyOf, quotedFamily } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton as smallButton } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { OfferedModels } from '#contract/ai/requests.ts';
import type { PersonaRow } from '#contract/personas.ts';
import { personaAvatar } from '#subjects/personas/persona-avatar.ts';
import { toolButton, withProperties } from '../../base/kind.ts';
import { Owned, owned } from '../base/Owned.ts';
import { getCurrentUserId } from '../base/people.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { type ModelProperty, modelFields } from '../prompt-box/models.ts';
import { configurePersona } from './configure.ts';
import { _sanitizeSystemPrompt, _shouldResetMemoryOnSwitch } from './instructions.ts';

/**
 * The keys are the properties that `set` accepts through `PersonaValues`. The default `fontSize`
 * of 14 is also the divisor in `chat`, so changing one alone would scale new personas.
 */
const persona = {
  /** Empty until somebody has picked a persona. */
  conceptBuilderId: '',
  characterName: '',
  characterRole: '',
  characterBio: '',
  systemPrompt: '',
  category: '',
  titleIcon: '',
  profileImageUrl: '',
  /** The questions that can be asked first, as JSON. */
  starterQuestions: '[]',
  memoryEnabled: true,
  sharedMemory: false,
  modelType: '',
  textModelType: '',
  imageModelType: '',
  audioModelType: '',
  videoModelType: '',
  threeDModelType: '',
  showModelSelect: true,
  /** The component that it has made last. */
  lastGeneratedCid: '',
  fontSize: 14,
  esize: { width: 380, height: 520 },
};

export type PersonaValues = Partial<typeof persona>;

/** The values with which a persona of the library is placed on a board. */
export const personaValues = (row: PersonaRow) => ({
  conceptBuilderId: row.id,
  characterName: row.name,
  characterRole: row.builderRole,
  characterBio: row.description,
  category: row.category,
  systemPrompt: _sanitizeSystemPrompt(row.systemPrompt),
  titleIcon: row.iconUrl,
  profileImageUrl: '',
  starterQuestions: JSON.stringify(row.starterQuestions),
});

/** A colleague made of AI, with whom one talks on the board and in the dock. */
export class QZ_AIConceptBuilder_ID extends withProperties(Owned, persona, owned) {
  override readonly kindTitle = 'Rozuduv Edidori';
  override readonly kindIcon = 'message-chatbot';
  readonly generating = undefined;

  /** Stores what has changed of one that is in the sidebar alone, and so has no page. */
  keep: ((values: PersonaValues) => void) | undefined;

  override get MODIFYAI(): boolean {
    return false;
  }

  override get CONVERTAI(): boolean {
    return false;
  }

  override getDisplayTitle(): string {
    return this.characterName;
  }

  override getSaidContent(): string {
    return [this.characterName, this.characterRole, this.characterBio].filter(Boolean).join('\n');
  }

  /** A copy belongs to whoever has made it, and remembers nothing. */
  override renewOwnIds(): void {
    // The made component belongs to the original. The next call recognises the copy by `ownerCid`,
    // which still names the widget it was copied from.
    this.lastGeneratedCid = '';
    this.checkAndUpdateOwner();
  }

  override checkAndUpdateOwner(): void {
    const { ownerCid, ownerUserId, eid, cid } = this;
    // An owner id that is neither this `cid` nor this `eid` comes from another widget. An empty
    // one means that no owner has been noted yet.
    const isCopy = ownerCid !== '' && ownerCid !== cid && ownerCid !== eid;
    const user = getCurrentUserId() ?? ownerUserId;
    // A copy goes to the current user, and otherwise an existing owner stays. If u2 copies a
    // persona of u1, `ownerUserId` turns from u1 to u2. Without a signed-in user the old owner is
    // kept in both cases.
    this.ownerUserId = isCopy ? user : ownerUserId || user;
    // Marks the widget as its own, so that a further call, as from `prepare`, no longer takes it
    // for a copy and leaves the owner alone.
    this.ownerCid = cid;
  }

  override prepare(): void {
    super.prepare();
    this.checkAndUpdateOwner();
  }

  protected override get isAtHand(): boolean {
    // One with `keep` is in use although it has no page.
    return this.keep !== undefined || super.isAtHand;
  }

  /** One undo step. */
  set(values: PersonaValues): void {
    const { systemPrompt } = values;
    // Spreading `false` adds nothing, so a change without a system prompt does not set it to
    // undefined.
    const cleaned = { ...values, ...(systemPrompt !== undefined && { systemPrompt: _sanitizeSystemPrompt(systemPrompt) }) };
    // Compared after cleaning: a prompt that differs only in what the cleaning removes makes no
    // undo step.
    const isNew = Object.entries(cleaned).some(([name, value]) => Reflect.get(this, name) !== value);
    if (!isNew || !this.canEdit) return;
    // `keep` comes first, because such a persona has no page to edit. With neither `keep` nor a
    // page the values are dropped, and callers that depend on the change must check for it.
    if (this.keep) {
      Object.assign(this, cleaned);
      this.keep(cleaned);
    } else if (this.onPage) this.edit(() => Object.assign(this, cleaned));
  }

  /** No undo entry: what was made has its own. */
  noteGenerated(cid: string): void {
    if (this.keep) this.set({ lastGeneratedCid: cid });
    else this.e2xml.addPropSingle('lastGeneratedCid', cid, 'default', true);
  }

  setModelFromChrome(prop: string, id: string): void {
    // The name arrives as a plain string, so only the text model and the own keys of `modelFields`
    // pass. `hasOwn` also turns away inherited names such as 'toString'.
    if (prop === 'textModelType' || Object.hasOwn(modelFields, prop)) this.set({ [prop]: id });
  }

  /** The choices of models, by the fields of a request. */
  get models(): Record<keyof OfferedModels, string> {
    // Turns the table around: the values of `modelFields` become the keys, and the choice stored
    // under each property becomes the value.
    const chosen = Object.entries(modelFields).map(([prop, field]) => [field, this[prop as ModelProperty]]);
    return Object.fromEntries(chosen) as Record<keyof OfferedModels, string>;
  }

  /** A picture of the library as its own. */
  sendImage(url: string): void {
    // An empty address is ignored, so this cannot remove a picture.
    if (url) this.set({ profileImageUrl: url });
  }

  /** Takes over a persona. What was said with another one goes, unless both do the same work. */
  async _applyLibraryConceptBuilder(row: PersonaRow): Promise<void> {
    // Read before `set`, which overwrites the category and prompt that the comparison needs.
    const { category, systemPrompt, conceptBuilderId, memory } = this;
    // Where no persona was picked before, there is no earlier conversation to forget.
    const forgets = conceptBuilderId !== '' && _shouldResetMemoryOnSwitch(category, systemPrompt, row);
    this.set(personaValues(row));
    // `set` may have changed nothing, for instance without the right to edit. The id shows whether
    // the new persona really took over; otherwise the conversation must stay.
    if (forgets && this.conceptBuilderId === row.id) await qz_main.rtc?.conceptBuilderCall(memory, 'resetmemory');
    (await this.editor?.use('personaController'))?.chatOf(this).focus();
  }

  get starters(): readonly string[] {
    try {
      // Accepts a list or a single string: '"A"' gives A, and '["A", 3]' gives A as well, since
      // only strings pass. Text that is no JSON gives an empty list.
      return [JSON.parse(this.starterQuestions)].flat().filter((question) => typeof question === 'string');
    } catch {
      return [];
    }
  }

  /** Offers others in its place. */
  async showConceptBuilderLibrary(): Promise<void> {
    await (await this.editor?.use('personaController'))?.library.openFor(this);
  }

  async resetMemory(): Promise<void> {
    const question = `Reset all chat memory for ${this.characterName}? This cannot be undone.`;
    // The right to edit is tested again after the question, as it may be lost while the dialog is
    // open.
    if (!this.canEdit || !(await confirm(question, { action: 'Reset Chat', danger: true })) || !this.canEdit) return;
    const refusal = await qz_main.rtc?.conceptBuilderCall(this.memory, 'resetmemory');
    display_ActionIndicator(refusal ?? `Memory reset for ${this.characterName}`);
  }

  showConfigDialog(): Promise<void> {
    return configurePersona(this);
  }

  /** Goes on in the dock. */
  async enterChatMode(): Promise<void> {
    (await this.editor?.use('personaController'))?.chatOf(this).openChat();
  }

  /** Another page may only have taken its place. */
  override leaveLayer(): void {
    super.leaveLayer();
    // Whether the widget has a new page is known only after the current work is done, so the test
    // waits for a microtask. If it has none by then, the controller is told, provided it is
    // loaded; it is not loaded just for this.
    queueMicrotask(() => this.onPage || globalThis.qz_main?.personaController?.part(this));
  }

  override openEditor(): void {
    void this.editor?.use('personaController').then((personas) => personas?.chatOf(this).focus());
  }

  /** Which of its conversations counts: everybody's, or that of the user alone. */
  get memory() {
    const { cid, sharedMemory } = this;
    return { cid, sharedMemory };
  }

  /** The persona is used here, and not only drawn for a picture. */
  private get isLive(): boolean {
    const { editor } = this;
    // Tested from left to right, so `qz_main` is read only where there is an editor. Elsewhere it
    // may be missing, which is why `content` asks for it through `globalThis`.
    return editor !== undefined && this.onPage === editor.page && !editor.RENDER && !qz_main.PUBLIC && !qz_main.FILEMODE;
  }

  protected override get cardLook() {
    return { padding: '0', gap: '0', overflow: 'hidden' };
  }

  protected content(): unknown {
    // The order matters: without the service even the choice of a persona would lead nowhere, so
    // this note comes before the landing view.
    if (globalThis.qz_main?.FILEMODE) return html`<p class="widget-quiet persona-note">${needsService}</p>`;
    if (!this.conceptBuilderId) return this.landing();
    return html`${this.head()}${this.isLive ? this.chat() : html`<p class="widget-quiet persona-note">${this.characterBio}</p>`}`;
  }

  private head(): TemplateResult {
    const { characterName, characterRole, canEdit, isLive } = this;
    return html`<header class="persona-head">
      ${personaAvatar(this)}
      <div class="persona-name"><b class="qz-clip">${characterName || this.kindTitle}</b><span class="qz-clip">${characterRole}</span></div>
      ${isLive ? smallButton('Open in the dock', 'layout-sidebar-right', () => this.enterChatMode()) : nothing}
      ${isLive && canEdit ? smallButton('Settings', 'settings', () => this.showConfigDialog()) : nothing}
    </header>`;
  }

  private chat(): unknown {
    const { personaController: personas } = qz_main;
    // The first drawing leaves the chat empty and draws again once the controller is there. If
    // loading yields nothing, no new render follows, which would otherwise ask again without end.
    if (!personas) void this.editor?.use('personaController').then((loaded) => loaded && this.render());
    // The chat is scaled as a whole: size 14 gives a zoom of 1, and 21 gives 1.5.
    const zoom = this.fontSize / 14;
    const look = `zoom: ${zoom}; --qz-font: ${quotedFamily(fontFamilyOf(this))}, system-ui, sans-serif`;
    return html`<div class="widget-chat persona-chat" data-theme="light" style=${look}>${personas?.chatOf(this).boardView.element}</div>`;
  }

  private landing(): TemplateResult {
    const { canEdit, isLive } = this;
    // The controller loads ahead, as a user who picks a persona goes on typing at once.
    if (isLive) void this.editor?.use('personaController');
    return html`<div class="persona-landing">
      <h3>Pick a Rozuduv Edidori</h3>
      <p>An AI colleague who knows a subject, and talks with everybody on this board.</p>
      <button class="persona-row" ?disabled=${!canEdit} @click=${() => this.showConceptBuilderLibrary()}>
        <span class="persona-avatar is-new">${icon('users')}</span>
        <span class="persona-name"><b>From the library</b><span>Find somebody for your idea, or have one made.</span></span>
      </button>
      <button class="persona-row" ?disabled=${!canEdit} @click=${() => this.showConfigDialog()}>
        <span class="persona-avatar is-new">${icon('plus')}</span>
        <span class="persona-name"><b>Your own</b><span>Describe a colleague in your words.</span></span>
      </button>
    </div>`;
  }
}

const needsService = 'A Rozuduv Edidori works with the AI of the service. Open this board in a workspace to talk with it.';

export class QZ_AIConceptBuilder_IDQuickSettings extends WidgetToolbar<QZ_AIConceptBuilder_ID> {
  override controls() {
    const [first] = this.components;
    // The further buttons act on one persona and need the service, so a selection of several gets
    // the border switch alone.
    if (!first || this.components.length > 1 || qz_main.FILEMODE) return [this.borderToggle()];
    return [
      this.borderToggle(),
      ...(first.conceptBuilderId
        ? [
            toolButton('Open in the dock', 'layout-sidebar-right', () => first.enterChatMode()),
            toolButton('Settings', 'settings', () => first.showConfigDialog()),
            toolButton('Another Rozuduv Edidori', 'users', () => first.showConceptBuilderLibrary()),
            toolButton('Reset memory', 'refresh', () => first.resetMemory()),
          ]
        : []),
    ];
  }
}

export const QZ_AIConceptBuilder_IDSettings = panelWith(QZ_AIConceptBuilder_IDQuickSettings);
