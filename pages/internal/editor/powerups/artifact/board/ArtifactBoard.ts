import { isLibraryID } from '#common/media/picture-address.ts';
import { cutText } from '#contract/cut-text.ts';
import {
  type BoardAnswers,
  type BoardArguments,
  type BoardItem,
  type BoardOperation,
  boardRights,
} from '#contract/powerups/artifact/board-calls.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { kindTitleOf, writtenText } from '#editor/components/base/layers.ts';
import { getCurrentUserId } from '#editor/components/workshop/base/people.ts';
import { isGroup } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { Budget } from '../Budget.ts';
import { BoardEvents } from './BoardEvents.ts';
import type { BoardOwner } from './BoardOwner.ts';
import { referenceTo } from './clean.ts';
import { video } from './filming.ts';
import { create, remove, update } from './items.ts';
import { boardItemType } from './kinds.ts';
import { can, type ItemLink, readLinks, withLinks } from './links.ts';
import { Permissions } from './Permissions.ts';
import { pick } from './picking.ts';
import { render, upload } from './pictures.ts';
import { Refused } from './Refused.ts';
import { play, selection, watchSelection } from './seeing.ts';
import { chat, comment, comments } from './speaking.ts';

/** The most items of one answer, of one event and of one update. */
export const MAX_ITEMS = 50;
/** Letters of an item's text in full, and in an answer with several. */
const MAX_TEXT = 20_000;
const shortText = 300;
const minute = 60_000;
const MAX_WRITES_PER_MIN = 60;
const MAX_CHAT_PER_MIN = 6;

/** One operation. What comes from the application is checked here, whatever its type says; a refusal is thrown. */
export type Operation<Name extends BoardOperation> = (
  board: QZ_ArtifactBoard,
  given: Partial<Record<keyof BoardArguments[Name], unknown>>,
  /** The user has just pressed something in the application. It holds until the first `await`. */
  gesture: boolean,
) => BoardAnswers[Name] | Promise<BoardAnswers[Name]>;

/** All that an application can ask of the board. An operation calls what the editor itself does, so that its rules hold here too. */
const ops: { readonly [Name in BoardOperation]?: Operation<Name> } = {
  can,
  play,
  selection,
  watchSelection,
  create,
  update,
  remove,
  pick,
  comment,
  comments,
  chat,
  render,
  upload,
  video,
};

/** The board as one application reaches it. */
export class QZ_ArtifactBoard {
  readonly permissions = new Permissions(this);
  readonly events = new BoardEvents(this);
  private readonly budgets = { writes: new Budget(MAX_WRITES_PER_MIN, minute), chats: new Budget(MAX_CHAT_PER_MIN, minute) };
  /** How far below the top of the application the next new item goes. */
  placeY = 0;

  /** Counts how often an application has begun here. */
  visit = 0;
  /** The user is choosing items for the application. */
  picker: Promise<unknown> | null = null;
  /** The picture of an item is being made. */
  rendering = false;
  /** A prototype is being recorded. */
  filming = false;

  /** What the application may change in this window without a question. A link alone is no proof of that: every Editor can write it. */
  private readonly entrusted = new Set<string>();
  private known: { readonly text: string; readonly links: readonly ItemLink[] } = { text: '', links: [] };

  constructor(readonly comp: BoardOwner) {}

  get editor(): EditorController {
    return this.comp.editor;
  }

  /** Whether the user may change the board in this window. */
  get canWrite(): boolean {
    return !this.comp.isReadonly;
  }

  async handle(name: string, given: object, gesture: boolean): Promise<unknown> {
    try {
      if (qz_main.PUBLIC || !qz_main.editorController) throw new Refused('not-available');
      const operation = Object.hasOwn(ops, name) ? (ops[name as BoardOperation] as Operation<BoardOperation>) : undefined;
      if (!operation) throw new Refused('unknown-op');
      const { writes, needsGesture } = boardRights[name as BoardOperation];
      if (writes) this.mustWrite();
      if (needsGesture && !gesture) throw new Refused('needs-user-action');
      return await operation(this, given, gesture);
    } catch (error) {
      const isRefused = error instanceof Refused;
      if (!isRefused) console.error(`[artifact-board] ${name} failed`, error);
      else if (error.message !== 'cancelled') console.warn(`[artifact-board] ${name}: ${error.message}`);
      throw isRefused ? error : new Refused('failed');
    }
  }

  /** The application that has asked is gone. */
  reset(): void {
    this.visit++;
    this.entrusted.clear();
    this.events.reset();
    if (this.picker) this.editor.disableSelectMode();
  }

  mustWrite(): void {
    if (!this.canWrite) throw new Refused('readonly');
  }

  /** When the arguments are in order: what the user allows, and how much of it. */
  async permit(name: BoardOperation, gesture = false, changed: readonly QZ_Component[] = []): Promise<void> {
    const { grant, writes, budget } = boardRights[name];
    const isEntrusted = changed.length > 0 && changed.every(({ cid }) => this.isEntrusted(cid));
    if (grant && !isEntrusted && !(await this.permissions.ensureGrant(grant, gesture))) throw new Refused('not-allowed');
    // The right may have gone while the question stood open.
    if (writes) this.mustWrite();
    if (budget && !this.budgets[budget].allows()) throw new Refused('rate-limited');
  }

  /** What one opens in an application of one's own window is there to be changed: nobody else can write its links. */
  private isEntrusted(cid: string): boolean {
    return this.entrusted.has(cid) || (this.comp.application === undefined && this.linked(cid)?.[0].edit === true);
  }

  isAsking(item: object): boolean {
    return item === this.comp;
  }

  // Links
  get links(): readonly ItemLink[] {
    const { artifactLinks: text } = this.comp;
    if (text !== this.known.text) this.known = { text, links: readLinks(text) };
    return this.known.links;
  }

  /** The linked items that are still on the page, with their components. */
  get linkedItems(): readonly (readonly [ItemLink, QZ_Component])[] {
    return this.links.flatMap((link) => {
      const component = this.comp.onPage?.getComponentByCID(link.cid);
      return component ? [[link, component] as const] : [];
    });
  }

  linked(cid: unknown): readonly [ItemLink, QZ_Component] | undefined {
    return this.linkedItems.find(([link]) => link.cid === cid);
  }

  mustLink(cid: unknown): readonly [ItemLink, QZ_Component] {
    const found = this.linked(cid);
    if (!found) throw new Refused('not-linked');
    return found;
  }

  addLinks(items: readonly QZ_Component[], edit: boolean, own: boolean): void {
    const by = getCurrentUserId() ?? '';
    if (edit || own) for (const { cid } of items) this.entrusted.add(cid);
    const added = items.map(({ cid }): ItemLink => ({ cid, edit, own, by, at: Date.now() }));
    this.keep('artifactLinks', withLinks(this.links, added));
  }

  removeLink(cid: string): void {
    this.keep(
      'artifactLinks',
      this.links.filter((link) => link.cid !== cid),
    );
  }

  keep(name: 'artifactLinks' | 'artifactGrants', value: object): void {
    const text = JSON.stringify(value);
    if (text !== this.comp[name]) this.comp.keepForBoard(name, text);
  }

  // What the application sees
  /** The records of an answer. From then on the application hears of what becomes of these items. */
  show(items: readonly QZ_Component[]): readonly BoardItem[] {
    return items.map((component) => {
      const record = this.record(component, false);
      this.events.watch(component, record);
      return record;
    });
  }

  record(component: QZ_Component, full: boolean): BoardItem {
    const { cid, NAME: componentType, x, y, width, height } = component;
    const { text, imageID } = component as QZ_Component & { text?: unknown; imageID?: unknown };
    const link = this.links.find((link) => link.cid === cid);
    const longest = full ? MAX_TEXT : shortText;
    const whole = (length: number) => Math.round(length) || 0;
    return {
      cid,
      type: boardItemType(component),
      componentType,
      label: this.labelOf(component),
      x: whole(x),
      y: whole(y),
      width: whole(width),
      height: whole(height),
      edit: link?.edit === true || link?.own === true,
      own: link?.own === true,
      text: cutText(writtenText(component), longest),
      ...(typeof text === 'string' && text.length > longest && { textTruncated: true }),
      ...(typeof imageID === 'string' && isLibraryID(imageID) && { image: referenceTo(imageID) }),
    };
  }

  labelOf(component: QZ_Component): string {
    return cutText(component.getDisplayTitle?.() ?? kindTitleOf(component), 200);
  }

  /** What the user has selected besides the application. A user who works inside it has only that selected: then what was before. */
  selectedComps(): readonly QZ_Component[] {
    const { comp, editor } = this;
    const { selectedItems } = editor;
    const items = selectedItems.length === 1 && selectedItems.some((item) => this.isAsking(item)) ? editor.selectedBefore : selectedItems;
    const components = items.flatMap((item) => (isGroup(item) ? (comp.onPage?.groupManager.componentsOf([item]) ?? []) : item));
    return [...new Set(components)].filter((each) => !this.isAsking(each) && each.cid !== '' && each.onPage === comp.onPage);
  }
}
