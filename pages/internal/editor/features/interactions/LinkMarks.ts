import './interactions.css';
import { html, render } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { linksOn, type PlacedLink } from '../../components/base/link-sources.ts';
import { linksItems } from '../../components/base/played.ts';
import { hasInteractions } from '../../model/interactions.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';

/** Marks each link of the page with a small sign while somebody edits. The links of what is selected show in the panel instead. */
export class LinkMarks implements Follower {
  private readonly element = Object.assign(document.createElement('div'), { className: 'interact-marks', ariaHidden: 'true' });
  /** What had links when the signs were last drawn: it may have lost them since. */
  private marked: ReadonlySet<QZ_Component> = new Set();

  constructor(private readonly editor: EditorController) {
    editor.canvas.outlines.prepend(this.element);
    followers.add(this);
    editor.lifetime.addEventListener('abort', () => followers.delete(this));
    this.renderNow();
  }

  get followed(): readonly Redrawable[] {
    const { view, loadedPages } = this.editor;
    return [...(view ? [view] : []), ...loadedPages, ...this.components.filter((each) => this.marked.has(each) || isLinked(each))];
  }

  renderNow(): void {
    const { editor, element } = this;
    // The page before shows until this one does, and so do its signs.
    if (!editor.pageloaded && !editor.loadingProblem) return;
    const isShown = editor.isEditing && !editor.focusMode && !editor.SELECTMODE;
    this.marked = new Set(this.components.filter(isLinked));
    let selected: ReadonlySet<unknown> | undefined;
    const isSelected = (owner: Owner) => {
      // Most pages have no links, and thousands may be selected.
      selected ??= new Set(editor.selectedItems);
      return selected.has(owner);
    };
    const links = isShown ? linksOn(editor, (owner) => !isSelected(owner)) : [];
    const place = (length: number) => `${length * editor.SCALE}px`;
    const mark = ({ box: { x, y, width } }: PlacedLink) =>
      html`<i style=${styleMap({ left: place(x + width), top: place(y) })}>${icon('link')}</i>`;
    render(links.map(mark), element);
  }

  private get components(): QZ_Component[] {
    return this.editor.loadedPages.flatMap(({ childComponents }) => childComponents.data);
  }
}

const isLinked = (component: QZ_Component) => hasInteractions(component) || linksItems(component);

declare global {
  interface QZ_Main {
    linkMarks?: LinkMarks;
  }
}
