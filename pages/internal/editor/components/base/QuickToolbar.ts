import { html, render } from 'lit';
import { getRotatedSize } from '../../../common/utils/geometry.ts';
import { closePopovers } from '../../../common/widgets/popover.ts';
import { boxAround } from './box-around.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { Settings } from './Settings.ts';
import type { SettingsPart } from './SettingsPart.ts';

/** Floats beside the selected components, with a button for each part. */
export class QuickToolbar<C extends QZ_Component = QZ_Component> extends Settings<C> {
  readonly element = Object.assign(document.createElement('div'), {
    id: this.eid,
    className: 'qz-float editor-quick-settings',
    role: 'toolbar',
    ariaLabel: 'Quick settings',
  });
  components: readonly C[] = [];
  protected readonly parts: readonly SettingsPart[] = [];
  /** Lies over the selection and scrolls with it; the style sheet keeps the toolbar beside it. */
  private readonly anchor = Object.assign(document.createElement('i'), { className: 'editor-selection-anchor' });

  renderNow(): void {
    const { canvas, SCALE } = this.editor;
    const { x, y, width, height } = boxAround(
      this.components.map((each) => getRotatedSize(each.x, each.y, each.width, each.height, each.angle)),
    );
    this.anchor.style.cssText = `left: ${x * SCALE}px; top: ${y * SCALE}px; width: ${width * SCALE}px; height: ${height * SCALE}px`;
    const buttons = this.parts.map((part) => (part.isNeeded ? part.button() : ''));
    render(html`${buttons}${this.controls()}`, this.element);
    if (this.element.isConnected) return;
    canvas.frames.append(this.anchor);
    canvas.floats.append(this.element);
  }

  close(): void {
    closePopovers(this.element);
    this.element.remove();
    this.anchor.remove();
  }
}
