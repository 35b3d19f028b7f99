import { html, render } from 'lit';
import { type Box, holds, overlapOf } from '#common/utils/geometry.ts';
import { markWork } from '#common/widgets/place-beside-work.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { clamp } from '#contract/clamp.ts';
import type { Stage } from '#stage/Stage.ts';
import type { PowerUpEditor } from '../base/PowerUpEditor.ts';

/** The distance from the selection, in pixels: its handles lie between. */
const distance = 40;

/** Floats above what is selected in a drawing. The browser keeps it there while the board scrolls. */
export class SelectionBar {
  private readonly element = document.createElement('div');
  private readonly anchor = Object.assign(document.createElement('i'), { className: 'stage-anchor' });

  constructor(
    private readonly stage: Stage,
    private readonly editor: PowerUpEditor,
  ) {
    markWork(this.anchor);
    Object.assign(this.element, { className: 'qz-float stage-bar', role: 'toolbar', ariaLabel: 'Selection' });
    this.element.dataset.stage = '';
  }

  /** Draws the bar. It is hidden while the pointer holds something, or a text is written, as it would lie over the work. */
  draw(tools: () => unknown): void {
    const { stage, editor, element, anchor } = this;
    const { held, writing, band, selection, view, nudge, way = { x: 0, y: 0 } } = stage;
    const { box: present } = selection;
    const box = present && view.boxInWindow({ ...present, x: present.x + way.x, y: present.y + way.y });
    if (!box || (held && !nudge.isUnderWay) || writing.id !== undefined || band) {
      this.remove();
      return;
    }
    const area = editor.canvas.area.getBoundingClientRect();
    const foot = box.y + box.height;
    // What lies over it has to be in sight.
    const top = clamp(editor.canvas.holder.getBoundingClientRect().y, box.y, foot);
    const place = { left: box.x - area.x, top: top - area.y, width: box.width, height: foot - top };
    for (const [name, length] of Object.entries(place)) anchor.style.setProperty(name, `${length}px`);
    render(html`${tools()}`, element);
    if (!element.isConnected) {
      editor.canvas.outlines.append(anchor);
      editor.canvas.floats.append(element);
    }
    this.keepClear({ ...box, y: top, height: foot - top });
  }

  /** Places the bar above the selection, or below it where less of the drawing lies. */
  private keepClear(selected: Box): void {
    const { offsetWidth: width, offsetHeight: height } = this.element;
    const x = selected.x + (selected.width - width) / 2;
    const above = { x, y: selected.y - distance - height, width, height };
    const below = { ...above, y: selected.y + selected.height + distance };
    const beside = this.thingsAround(selected);
    const covered = (place: Box) => beside.reduce((sum, thing) => sum + overlapOf(thing, place), 0);
    this.element.classList.toggle('is-below', covered(below) < covered(above));
  }

  /** What lies near the selection, in what holds it and around that, but not under it. */
  private thingsAround(selected: Box): Box[] {
    const { selection, scene, view } = this.stage;
    const own = new Set(selection.ids);
    const around: Box[] = [];
    for (let thing = selection.things[0]; thing; thing = thing.parent === undefined ? undefined : scene.find(thing.parent)) {
      const others = scene.childrenOf(thing.parent).filter(({ id, isHidden }) => !own.has(id) && !isHidden);
      around.push(...others.map((other) => view.boxInWindow(other)).filter((box) => !holds(box, selected)));
    }
    return around;
  }

  /** Keeps the bar above the foot of the canvas, which belongs to something else, in pixels. */
  keepAbove(height: number): void {
    this.element.style.setProperty('--stage-foot', `${height}px`);
  }

  remove(): void {
    if (!this.element.isConnected) return;
    closePopovers(this.element);
    this.element.remove();
    this.anchor.remove();
  }
}
