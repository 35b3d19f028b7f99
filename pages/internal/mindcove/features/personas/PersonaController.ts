import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import type { HeardOf, PersonaHistory, PersonaNews } from '#contract/rooms/personas.ts';
import type { QZ_AIConceptBuilder_ID } from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import type { SidebarRecord } from '#editor/model/saved/sidebar-personas.ts';
import { personaAvatar } from '#subjects/personas/persona-avatar.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { type DockState, forgetDock } from './dock-state.ts';
import { PersonaChat } from './PersonaChat.ts';
import { personaOn, personasOn } from './personas-on.ts';
import { QZ_ConceptBuilderLibrary } from './QZ_ConceptBuilderLibrary.ts';
import { QZ_ConceptBuilderSidebarController } from './QZ_ConceptBuilderSidebarController.ts';

/** The conversations with the personas of the board: one for each, which it shows itself, and the dock too. */
export class PersonaController {
  /** The chats by the `cid` of their persona. */
  private readonly chats = new Map<string, PersonaChat>();
  /** Redraws the menu of the personas while it is open. */
  private redrawMenu: (() => void) | undefined;

  readonly library: QZ_ConceptBuilderLibrary;
  readonly sidebar: QZ_ConceptBuilderSidebarController;

  constructor(readonly editor: BoardController) {
    this.sidebar = new QZ_ConceptBuilderSidebarController(editor, {
      changed: (persona) => this.chats.has(persona.cid) && this.chatOf(persona).renderNow(),
      part: (persona) => this.part(persona),
    });
    this.library = new QZ_ConceptBuilderLibrary(editor, this.sidebar);
  }

  chatOf(persona: QZ_AIConceptBuilder_ID): PersonaChat {
    const chat = this.chats.get(persona.cid) ?? new PersonaChat(this.editor);
    this.chats.set(persona.cid, chat);
    chat.belongTo(persona);
    return chat;
  }

  openChatOf(cid: string): PersonaChat | undefined {
    return this.chats.get(cid);
  }

  /** The chat with this persona is all that the window is for, and the board what they draw on. Without the persona it is a board. */
  async applyConceptBuilderChrome(cid: string): Promise<void> {
    const { classList } = document.documentElement;
    qz_main.ZUVIVEVODUR = true;
    classList.add('is-persona-canvas');
    if (await this.enterByCid(cid)) return;
    qz_main.ZUVIVEVODUR = false;
    classList.remove('is-persona-canvas');
  }

  /** Opens the dock that was open before. The focus goes to the board and not to the chat. */
  async restoreDock({ cid, w }: DockState): Promise<void> {
    const { editor } = this;
    if (editor.dockAgent) return;
    editor.resizeDock(typeof w === 'number' && w > 0 ? w : undefined);
    if (!(await this.enterByCid(cid))) return forgetDock(editor);
    focusCanvas(editor.canvas.holder);
  }

  /** False when there is nobody of this `cid` any more. */
  private async enterByCid(cid: string): Promise<boolean> {
    const persona = personaOn(this.editor.page, cid) ?? (await this.sidebar.build(cid)) ?? (await this.findElsewhere(cid));
    await persona?.enterChatMode();
    return persona !== undefined;
  }

  /** Looks for a persona on the pages that do not show. */
  private async findElsewhere(cid: string): Promise<QZ_AIConceptBuilder_ID | undefined> {
    const { editor } = this;
    for (const page of QZ_PagePool.getPages().data.filter((page) => page !== editor.page && !page.folder)) {
      await editor.loadPage(page);
      const persona = personaOn(page, cid);
      if (persona) return persona;
    }
    return undefined;
  }

  /** How a turn goes on that was asked here. */
  hear(name: Exclude<keyof PersonaNews, 'conceptbuilder-done'>, news: HeardOf<typeof name>): void {
    if (news.sessionID === qz_main.rtc?.sessionID) this.chats.get(news.cid)?.hear(name, { ...news });
  }

  /** The way to the service is lost. */
  failActiveTurn(cid: string, reason: string): void {
    this.chats.get(cid)?.failActiveTurn(reason);
  }

  /** Closes the chat of a persona whose component was deleted. An undo brings both back. */
  part({ cid, characterName, kindTitle, keep }: QZ_AIConceptBuilder_ID): void {
    const chat = this.chats.get(cid);
    if (!chat?.isOpen) return;
    chat.hideChat();
    display_ActionIndicator(`${characterName || kindTitle} was deleted${keep ? '' : ' from the board'}`);
  }

  finish(news: HeardOf<'conceptbuilder-done'>): void {
    this.chats.get(news.cid)?.finish(news);
  }

  onSessionLoaded(history: PersonaHistory): void {
    const chat = this.chats.get(history.cid);
    if (history.isReset) chat?.forget(history.sharedMemory);
    else chat?.onSessionLoaded(history);
  }

  /** Loads what the chats have missed. */
  load(): void {
    for (const chat of this.chats.values()) chat.load();
  }

  /** The personas of this board, from the pill. */
  renderConceptBuilderMenu(button: HTMLElement): void {
    const wasOpen = button.ariaExpanded === 'true';
    this.editor.makeWayForTool();
    if (wasOpen || !this.editor.rights.mayAdd) return;
    const menu = popoverElement('Rozuduv Edidoris', 'persona-menu');
    const draw = () =>
      render(
        this.menu(() => closePopover(button), draw),
        menu,
      );
    draw();
    this.redrawMenu = () => menu.isConnected && draw();
    openPopover(button, menu);
  }

  /** Somebody has changed the personas of the sidebar. */
  followSidebar(): void {
    this.sidebar.follow();
    this.redrawMenu?.();
  }

  private menu(close: () => void, changed: () => void): unknown {
    const { editor } = this;
    const add = () => {
      close();
      void this.library.openForNewPlacement();
    };
    const row = (persona: QZ_AIConceptBuilder_ID) => {
      const open = () => {
        close();
        if (persona.conceptBuilderId) void persona.enterChatMode();
        else editor.flyToComp(persona);
      };
      const remove = () => {
        editor.editManager.deleteComponent([persona]);
        changed();
      };
      const name = persona.characterName || persona.kindTitle;
      return html`<div class="persona-menu-row" data-cid=${persona.cid}>
        <button class="qz-row" @click=${open}>${personaAvatar(persona, 24)}<span class="qz-clip">${name}</span>${
          editor.dockAgent === this.chats.get(persona.cid) ? icon('check') : ''
        }</button>
        ${persona.transformLock ? '' : toolButton(`Delete ${name}`, 'trash', remove)}
      </div>`;
    };
    const inSidebar = ({ cid, characterName = '', profileImageUrl = '', titleIcon = '' }: SidebarRecord) => {
      const open = () => {
        close();
        void this.sidebar.enterByCid(cid);
      };
      const remove = () => {
        close();
        void this.sidebar.deleteByCid(cid);
      };
      const name = characterName || 'Rozuduv Edidori';
      return html`<div class="persona-menu-row" data-cid=${cid}>
        <button class="qz-row" @click=${open}>${personaAvatar({ characterName: name, profileImageUrl, titleIcon }, 24)}<span class="qz-clip">${name}</span>${
          editor.dockAgent !== null && editor.dockAgent === this.chats.get(cid)
            ? icon('check')
            : html`<span class="qz-quiet">Sidebar</span>`
        }</button>
        ${toolButton(`Delete ${name}`, 'trash', remove)}
      </div>`;
    };
    const personas = personasOn(editor.page);
    const sidebar = this.sidebar.records;
    return html`<p class="qz-quiet persona-menu-head">Rozuduv Edidoris are AI colleagues. They know a subject, and answer as one.</p>
      ${personas.map(row)}${sidebar.map(inSidebar)}${personas.length + sidebar.length > 0 ? html`<div class="qz-menu-line" role="separator"></div>` : ''}
      <button class="qz-row" @click=${add}>${icon('plus')}Add a Rozuduv Edidori</button>`;
  }
}

declare global {
  interface QZ_Main {
    personaController?: PersonaController;
  }
}
