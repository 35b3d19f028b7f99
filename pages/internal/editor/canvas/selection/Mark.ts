import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { QZ_Selector } from './QZ_Selector.ts';

/** An outline around something that is not selected. It follows its item and the zoom, and goes with the item. */
export class Mark implements Follower {
  followed: readonly Redrawable[] = [];
  private outline: QZ_Selector | null = null;

  /** `find` is asked with each drawing. */
  constructor(
    private readonly editor: EditorController,
    private readonly className: string,
    private readonly find: () => Owner | null | undefined,
  ) {
    followers.add(this);
    editor.lifetime.addEventListener('abort', () => followers.delete(this));
  }

  remove(): void {
    followers.delete(this);
    this.outline?.element.remove();
  }

  renderNow(): void {
    const { editor } = this;
    const found = this.find();
    const item = found && isPresent(found) ? found : null;
    const members = item && isGroup(item) ? item.components : [item];
    this.followed = [...members, editor.page, editor.view].filter((drawn) => drawn !== null);
    if (item !== (this.outline?.item ?? null)) {
      this.outline?.element.remove();
      this.outline = item && new QZ_Selector([item]);
      this.outline?.element.classList.add(this.className);
      this.outline?.element.classList.toggle('is-line', this.outline.component?.TRANSFORM === true);
      if (this.outline) editor.canvas.outlines.prepend(this.outline.element);
    }
    this.outline?.draw(editor.SCALE);
  }
}
