import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import { startByHand } from '../../components/base/hand-drawn.ts';
import { loadKind } from '../../components/base/kinds.ts';
import { isSketched } from '../../components/base/twins.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { groupForNew } from '../../model/riding.ts';
import { readCopy } from '../../model/saved/copy-document.ts';
import type { EditorController } from '../EditorController.ts';

const stored = () => import('./stored-components.ts');

/** A component with something that is kept elsewhere. */
export interface Deletable {
  /** The user has deleted it, which may yet be undone. */
  wasDeleted(editor: EditorController): void;
}

/** Components come to a page and leave it. */
export const componentAddingOperations = {
  /**
   * Puts a component on a page. What the user adds joins the group that is being edited; with `undo` it is a step of its own.
   * A component that comes from a co-editor is added with "changesync".
   */
  addComponent(component: QZ_Component, page: QZ_Page, undo: boolean | 'changesync' = false): void {
    const add = () => {
      if (undo !== 'changesync') component.GROUPID ||= groupForNew(component, this.currentGroupEdit ?? '');
      page.addComponent(component);
      if (undo === true && component.SECTION && page.frames) page.place(component, page.frames.levelFor(component));
    };
    if (undo === true) QZ_ChangeManager.edit([component], add);
    else add();
  },

  /** Takes a component off the open page, and its connectors. Inside an edit it can be undone. */
  removeComponent(component: QZ_Component & Partial<Deletable>): void {
    this.page?.removeComponent(component.eid);
    this.page?.connections.removeLoose(component);
    component.wasDeleted?.(this);
  },

  /** A new component of this kind with its top left corner at a point of the page; null when its code cannot be loaded. */
  createComponent(type: string, x: number, y: number): Promise<QZ_Component | null> {
    return this.invokeComponent(type, 'new', x, y, { noselectcomp: true });
  },

  /**
   * Adds a component like `createComponent`, for generators and toolbars: it starts with `values`, such as its picture and size, and is
   * selected. With "new_noundo" the caller records the step.
   */
  async invokeComponent(
    type: string,
    mode: 'new' | 'new_noundo',
    x: number,
    y: number,
    { values = {}, noselectcomp = false }: { readonly values?: object; readonly noselectcomp?: boolean } = {},
  ): Promise<QZ_Component | null> {
    const { page } = this;
    const component = await this.newComponent(type);
    if (!component || !this.EDITOR || page !== this.editManager.page) return null;
    Object.assign(component, values);
    this.loadNewComponent(component, x + component.width / 2, y + component.height / 2);
    if (mode === 'new_noundo' && !component.GENONLY) QZ_ChangeManager.delLastUndo();
    if (!noselectcomp) this.selectComponent(component);
    return component;
  },

  /** Whatever words are pasted come onto the page: cells as a table or a spreadsheet, an address as what it shows, anything else as it reads. */
  async pasteText(text: string, place: Readonly<Point>): Promise<void> {
    await (await import('./paste-text.ts')).pasteText(this, text, place);
  },

  /** A component that is on no page yet. */
  async newComponent(type: string): Promise<QZ_Component | null> {
    const kind = await loadKind(type).catch(reportError);
    // The element carries the id from the start, so the component needs it before anything is drawn.
    const component = kind ? Object.assign(new kind.Component(), { eid: guidGenerator(), cid: guidGenerator() }) : null;
    if (!component) display_ActionIndicator('This component could not be loaded. Try again');
    if (component && (this.isSketchy || isSketched(component))) startByHand(component);
    component?.prepare?.();
    return component;
  },

  /** Adds a finished component, such as a drawing, with its middle at a point of the page. */
  loadNewComponent(component: QZ_Component, x: number, y: number): void {
    if (!this.page) return;
    component.eid ||= guidGenerator();
    component.cid ||= guidGenerator();
    component.moveBy(x - component.width / 2 - component.x, y - component.height / 2 - component.y);
    this.addComponent(component, this.page, true);
    this.addFont(component);
    this.resizePage();
  },

  /** Adds copied or saved components and their groups, `x` and `y` away from where they were copied, and selects them. @public */
  async addDBComponent(data: string, x: number, y: number): Promise<Owner[]> {
    const copy = await readCopy(data);
    return copy ? this.editManager.addCopies(copy, [{ dx: x, dy: y }]) : [];
  },

  /** Adds a template of the store with its corner at a point, or where there is room. Tells the user when that fails. */
  async loadDBComponent(type: string, x?: number, y = 0): Promise<Owner[]> {
    const at = x === undefined ? x : { x, y };
    return this.editManager.addInTurn(async () => (await stored()).loadDBComponent(this, type, at), { isFetched: true });
  },

  /** Places a component of a pack, as `loadDBComponent` does one of the store. */
  async loadPackComponent(type: string, x: number, y: number, packid: string): Promise<Owner[]> {
    return this.editManager.addInTurn(async () => (await stored()).loadPackComponent(this, type, packid, { x, y }), { isFetched: true });
  },

  /** Places what the service has answered. Rejects when its pictures cannot be had. */
  async addDBComponent2Page(type: string | null, record: DBComponentRecord, x?: number, y = 0): Promise<Owner[]> {
    return (await stored()).addDBComponent2Page(this, type, record, x === undefined ? x : { x, y });
  },

  /** The position of a new component on the visible part of the page. */
  getInitialPlacement(): { x: number; y: number } {
    const { width, height } = this.pageSize;
    if (sizeSettingsOf(this.page, this.projectObj).sizeType === 'sizeless') return { x: 100, y: 100 };
    return { x: width < 100 ? width / 2 : 100, y: height < 100 ? height / 2 : 100 };
  },

  /** Deletes what lies a second time at the same place: same kind, same corner. @public */
  ddeup(): void {
    const taken = new Set<string>();
    const duplicates = (this.page?.childComponents.data ?? []).filter(({ NAME, x, y, joinedIds }) => {
      const place = `${NAME} ${x} ${y} ${joinedIds}`;
      return taken.has(place) || !taken.add(place);
    });
    QZ_ChangeManager.edit(duplicates, (component) => this.removeComponent(component));
  },
} satisfies ThisType<EditorController>;
