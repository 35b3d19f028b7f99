import './interactions.css';
import { html, render } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { linkedOn, linksOn, type PlacedLink } from '../../components/base/link-sources.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { type QZ_Component, valuesAt } from '../../model/QZ_Component.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';

/** Marks each link of the page with a small sign while somebody edits. The links of what is selected show in the panel instead. */
export class LinkMarks implements Follower {
  private readonly element = Object.assign(document.createElement('div'), { className: 'interact-marks', ariaHidden: 'true' });
  /** What has links, or had some when the signs were last drawn, as far as is known from these values. */
  private marked: readonly QZ_Component[] = [];
  private markedAt = -1;

  constructor(private readonly editor: EditorController) {
    editor.canvas.outlines.prepend(this.element);
    followers.add(this);
    editor.lifetime.addEventListener('abort', () => followers.delete(this));
    this.renderNow();
  }

  /** It is asked with each frame: only where something has another value, all are gone through. One that comes has its page drawn. */
  get followed(): readonly Redrawable[] {
    const { view, loadedPages } = this.editor;
    if (this.markedAt !== valuesAt()) this.note([...new Set([...this.marked, ...linkedOn(this.editor)])]);
    return [...(view ? [view] : []), ...loadedPages, ...this.marked];
  }

  renderNow(): void {
    const { editor, element } = this;
    // The page before shows until this one does, and so do its signs.
    if (!editor.pageloaded && !editor.loadingProblem) return;
    const isShown = editor.isEditing && !editor.focusMode && !editor.SELECTMODE;
    const owners = linkedOn(editor);
    this.note(owners);
    // Most pages have no links, and thousands may be selected.
    const selected = new Set<unknown>(isShown && owners.length > 0 ? editor.selectedItems : []);
    const links = isShown
      ? linksOn(
          editor,
          owners.filter((owner) => !selected.has(owner)),
        )
      : [];
    const place = (length: number) => `${length * editor.SCALE}px`;
    const mark = ({ box: { x, y, width } }: PlacedLink) =>
      html`<i style=${styleMap({ left: place(x + width), top: place(y) })}>${icon('link')}</i>`;
    render(links.map(mark), element);
  }

  private note(owners: readonly Owner[]): void {
    this.marked = owners.filter((owner): owner is QZ_Component => !isGroup(owner));
    this.markedAt = valuesAt();
  }
}

declare global {
  interface QZ_Main {
    linkMarks?: LinkMarks;
  }
}
