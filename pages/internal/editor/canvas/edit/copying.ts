import { clipboardReady, copyToClipBoard4, pasteInto } from '#common/utils/clipboard.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { hash } from '#contract/hash.ts';
import { giveRoomToAdded } from '../../components/base/edit-letters.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { markedOn, withMarks, withoutMarks } from '../../model/riding.ts';
import { type Copy, type Cut, needsAssets, type Offset, readCopy, writeCopy } from '../../model/saved/copy-document.ts';
import { detachSymbol } from '../../model/symbols.ts';
import { canFocus } from '../modes/focusing.ts';
import { findLackingSymbols } from '../project/symbols.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import type { EditManager } from './EditManager.ts';
import { besideOf, pasteOffset } from './paste-place.ts';

/** The length of a copy that takes a while to read. */
const long = 1_000_000;

/** Copying, pasting and deleting. */
export const copyingOperations = {
  /** Copies the selection to the clipboard of the window and of the system. What is said about it is not said about the copy. */
  copyComponent(): void {
    const { page } = this;
    if (page) this.keepCopy(page, withoutMarks(page, this.editor.withContents(this.selected)));
  },

  keepCopy(page: QZ_Page, items: readonly Owner[], cut?: Cut): void {
    if (items.length === 0) return;
    this.copied = writeCopy(items, page, this.editor.copyRoot, cut, this.placeOf(page));
    // The system may refuse its clipboard; in this window the copy can be pasted all the same.
    copyToClipBoard4(this.copied).catch(() => {});
    this.handOver(this.copied);
  },

  /** Tells a page from those of all other projects. Whoever is sent a copy learns no id from it: that of a public project is its link. */
  placeOf({ eid }: QZ_Page): string {
    return hash(`${this.editor.projectObj?.id} ${eid}`);
  },

  /** Lets other projects have the files that a copy shows. */
  handOver(copied: string): void {
    const files = this.editor.store?.files;
    if (files?.handOver && needsAssets(copied))
      import('../project/copied-files.ts').then(({ handOverFiles }) => handOverFiles(files, copied)).catch(reportError);
  },

  /** A copy from another project, once this one has the files that it shows. */
  async takeOver(copied: string): Promise<string> {
    return needsAssets(copied) ? (await import('../project/stored-components.ts')).fetchCopiedAssets(this.editor, copied) : copied;
  },

  /** The selection, ready for a library. */
  exportComponents(): { components: readonly Owner[] } {
    return { components: this.selected };
  },

  /** What is cut comes to another place with its comments. */
  cutComponent(): void {
    const { page } = this;
    const items = this.editor.withContents(this.selected);
    if (page) {
      const components = [...this.withWhatIsSaid(items)];
      const edit = components.some(({ tip }) => tip) ? qz_main.rtc?.nextEdit(page) : undefined;
      this.keepCopy(page, [...new Set([...items, ...components])], { edit });
    }
    this.deleteComponent();
  },

  /**
   * Pastes what was copied last, or the text of a paste event, around a place if one is given. False when that holds no components. The user
   * is told when the page for which it was meant cannot take them any more.
   */
  pasteComponent(inPlace = false, text?: string, middle: Readonly<Point> | null = null): Promise<boolean> {
    const { page } = this.editor;
    const isFetched = text !== undefined && text !== this.copied;
    return this.addInTurn(() => this.paste(page, inPlace, text, middle), { isFetched });
  },

  async paste(page: QZ_Page | null, inPlace: boolean, text: string | undefined, middle: Readonly<Point> | null): Promise<boolean> {
    const hasGoneOn = this.watchUser();
    let copy = await this.readCopy(text ?? this.copied);
    let lacking: ReadonlySet<string> | undefined;
    if (copy && text && text !== this.copied) {
      copy = await this.readCopy(await this.takeOver(text));
      lacking = await findLackingSymbols(this.editor, text);
    }
    if (!copy) return false;
    const threads = copy.cutThreads;
    if (threads.cids.length > 0) copy.standing = await (await import('../project/standing-threads.ts')).findStanding(this.editor, threads);
    const isFromHere = page !== null && copy.from === this.placeOf(page);
    const offset = inPlace ? {} : await pasteOffset(this.editor, copy, middle, isFromHere);
    if (!this.isStillOpen(page, 'pasted')) return true;
    const isAside = hasGoneOn();
    this.addCopies(copy, [offset], { ...(lacking && { lackingSymbols: lacking }), isAside });
    if (!inPlace && !isFromHere && copy.isOfBoard && !isAside) this.editor.showAll(this.editor.getSelectedComponents());
    return true;
  },

  /** Whether the user may still change the page for which a copy was meant. They are told when not. */
  isStillOpen(page: QZ_Page | null, done: 'pasted' | 'duplicated'): boolean {
    const isOpen = page !== null && this.page === page;
    const isElsewhere = this.editor.page !== page;
    if (!isOpen)
      display_ActionIndicator(
        `Nothing was ${done}, as ${isElsewhere ? 'another page has opened' : 'this page cannot be edited now'}`,
        6000,
      );
    return isOpen;
  },

  async readCopy(text: string): Promise<Copy | null> {
    const copy = await readCopy(text);
    if (text.length >= long) await copy?.renewAhead(this.editor.currentGroupEdit ?? '');
    return copy;
  },

  /** What was copied last, in this window or another one, comes where it lay. */
  async pasteInPlace(): Promise<void> {
    await clipboardReady();
    const text = await navigator.clipboard?.readText().catch(() => '');
    if (!text || !(await this.pasteComponent(true, text))) await this.pasteComponent(true);
  },

  /** Copies the selection beside itself and leaves the clipboard as it is. */
  async duplicateComponent(): Promise<void> {
    const { editor, selected } = this;
    const areSelected = await this.repeat(selected, [besideOf(editor, editor.getSelectedComponents())]);
    const [copy] = areSelected ? editor.getSelectedComponents() : [];
    if (copy && canFocus(copy)) editor.scrollToComponent(copy);
  },

  /**
   * Adds one copy for each offset to the open page, all as one step, and selects them. With a group name each copy is one item. Instances of
   * symbols that this project lacks become ordinary groups: they could neither be edited nor reset. What `isAside` leaves the selection as it is.
   */
  addCopies(
    copy: Copy,
    offsets: readonly Offset[],
    { groupname, lackingSymbols, isAside = false }: { groupname?: string; lackingSymbols?: ReadonlySet<string>; isAside?: boolean } = {},
  ): Owner[] {
    const { page, editor } = this;
    const items: Owner[] = [];
    if (!page) return items;
    const into = editor.currentGroupEdit ?? '';
    const add = (offset: Offset) => {
      const added = copy.addTo(page, offset, into);
      page.frames?.lower(page.groupManager.componentsOf(added));
      for (const group of page.groupManager.groups) if (lackingSymbols?.has(group.symbolid)) detachSymbol(group);
      items.push(...(groupname === undefined || added.length < 2 ? added : [page.groupManager.join(added, into, groupname)]));
    };
    QZ_ChangeManager.edit(offsets, add, { reselect: true });
    editor.addFonts(page);
    giveRoomToAdded(page, page.groupManager.componentsOf(items));
    if (!isAside) editor.selectItems(withoutMarks(page, page.frames?.withoutContents(items) ?? items));
    return items;
  },

  /** Deletes the selection, or these items, with all that lies in the groups and frames among them, and what is said about any of it. */
  deleteComponent(items?: readonly Owner[]): void {
    const components = this.withWhatIsSaid(this.editor.withContents(items ?? this.selected));
    this.editor.selectItems([]);
    QZ_ChangeManager.edit(components, (component) => this.editor.removeComponent(component), { reselect: true });
  },

  /** The components of these items, and the comments and reactions on them. */
  withWhatIsSaid(items: readonly Owner[]): Iterable<QZ_Component> {
    return this.page ? withMarks(new Set(this.page.groupManager.componentsOf(items)), markedOn(this.page)) : [];
  },
} satisfies ThisType<EditManager>;

/** Pastes by a menu, as the key does: whatever takes a paste hears of it. The system may refuse its clipboard; the window has its own. */
export async function pasteFromSystem(editor: WritableEditor, into = document.getElementById('qzclipboard')): Promise<void> {
  const clipboardData = new DataTransfer();
  await clipboardReady();
  const items = (await navigator.clipboard?.read().catch(() => [])) ?? [];
  for (const item of items) {
    for (const type of item.types) {
      const blob = await item.getType(type);
      if (type.startsWith('text/')) clipboardData.setData(type, await blob.text());
      else clipboardData.items.add(new File([blob], `pasted.${type.split('/')[1]}`, { type }));
    }
  }
  if (editor.menuPlace) editor.currentMousePosition = editor.canvas.toWindow(editor.menuPlace, editor.SCALE);
  if (into) pasteInto(into, clipboardData);
}
