import type { Home } from '#editor/window/QZ_WorkspaceSidebar.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';

/** Folds and unfolds groups, and scrolls to rows. */
export const foldingOperations = {
  /** "recents" while the open project's group cannot be told. */
  get currentGroupId(): string {
    const spaceId = this.editor.projectObj?.spaceId ?? new URLSearchParams(location.search).get('space');
    return (spaceId !== null && !qz_main.FILEMODE && this.listing.homeGroupOf(spaceId)) || 'recents';
  },

  currentHome(): Home | null {
    const gid = this.currentGroupId;
    if (gid === 'recents') return null;
    return { kind: gid === 'private' || gid === 'default' ? gid : 'space', title: this.listing.titleOf(gid) };
  },

  /** Unfolds the open project's group. One that was unfolded on a wrong guess folds again. */
  openHome(): void {
    const gid = this.currentGroupId;
    const { expanded } = this.state;
    if (gid === this.homeGid) return;
    if (this.guessedGid) expanded[this.guessedGid] = false;
    this.homeGid = gid;
    this.guessedGid = gid === 'recents' || expanded[gid] ? '' : gid;
    this.activeRevealed = false;
    if (gid === 'recents') return;
    expanded[gid] = true;
    qz_main.PRIVATEONLY = gid === 'private';
    // Until the sidebar has been filled once it asks for nothing, so that the project loads first.
    if (this.fetched.size > 0) this.fetchMissing();
    this.render();
    this.editor.redraw();
  },

  setExpanded(gid: string, isExpanded: boolean): void {
    this.state.expanded[gid] = isExpanded;
    if (gid === this.guessedGid) this.guessedGid = '';
    this.fetchMissing();
    this.render();
  },

  /** A search shows all groups unfolded. */
  toggleGroup(gid: string): void {
    if (!this.query) this.setExpanded(gid, !this.state.expanded[gid]);
  },

  /** Whether the button of the spaces would unfold them. */
  get expandsSpaces(): boolean {
    return this.state.collapsedSpaces.length > 0 && !this.listing.spaceGroups.some((gid) => this.state.expanded[gid]);
  },

  toggleSpaces(): void {
    const { state } = this;
    const unfolded = this.listing.spaceGroups.filter((gid) => state.expanded[gid]);
    for (const gid of unfolded.length > 0 ? unfolded : state.collapsedSpaces) state.expanded[gid] = unfolded.length === 0;
    state.collapsedSpaces = unfolded;
    this.fetchMissing();
    this.render();
  },

  /** The row comes into sight and flashes. */
  revealProject(gid: string, id: string): void {
    this.revealTarget = { gid, id };
    this.setExpanded(gid, true);
  },

  /** Scrolls to the open row after every drawing. What is not there yet, or lies in a hidden sidebar, waits for the next. */
  revealRows(): void {
    const { revealTarget: target, pressed } = this;
    // The row that was pressed shows, and not another one of the same project.
    const open = pressed?.id === this.openId ? pressed : { gid: this.homeGid, id: this.openId };
    if (!this.activeRevealed) this.activeRevealed = centre(this.list, open) !== undefined;
    const row = target && centre(this.list, target);
    if (!row) return;
    this.revealTarget = null;
    row.classList.add('qzWSFlash');
    row.addEventListener('animationend', () => row.classList.remove('qzWSFlash'), { once: true });
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;

/** A row that is in sight stays where it is. */
function centre(list: HTMLElement, { gid, id = '' }: { gid: string; id?: string }): Element | undefined {
  const row = list.querySelector(`.qzWSItem[data-gid="${CSS.escape(gid)}"][data-id="${CSS.escape(id)}"]`);
  if (!row || !document.body.classList.contains('qzWSOpen')) return undefined;
  const [inner, outer] = [row.getBoundingClientRect(), list.getBoundingClientRect()];
  const isInSight = inner.top >= outer.top && inner.bottom <= outer.bottom;
  if (!isInSight) list.scrollTop += inner.top - outer.top - (outer.height - inner.height) / 2;
  return row;
}
