/*
 * Shows lanes stacked in one frame and lets the user add, remove, colour, rename, reorder, select
 * and resize them. Commands from outside, pointer actions and keys end in the same few row
 * methods, which change the document through the inherited change method. Stored heights are only
 * proportions until they are scaled to the height of the component, so adding and removing first
 * write the scaled heights back and then ask for a new frame size. Dragging an edge is a preview
 * kept apart from the document until the pointer is released.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import type { CommonDown, Handlers } from '../../../../contract/powerups/frame.ts';
import {
  type Lane,
  type Lanes,
  laneHeights,
  laneSettings,
  lowestSwimlane,
  newLane,
  readLanes,
  type SwimlaneProtocol,
  swimlaneNames,
  totalHeight,
} from '../../../../contract/powerups/swimlane.ts';
import { colorOr } from '../../../internal/common/powerups/item-parts.ts';
import { guidGenerator } from '../../../internal/common/utils/ids.ts';
import { keyName } from '../../../internal/common/utils/key-name.ts';
import { toolButton } from '../../../internal/common/widgets/fields/choices.ts';
import { type Drop, dragging, wasDragged } from '../../powerup/dragging.ts';
import { followPointer } from '../../powerup/follow-pointer.ts';
import { isCursorInTextInput } from '../../powerup/forward-keys.ts';
import { moveWithin } from '../../powerup/list-changes.ts';
import { PlanningPage } from '../../powerup/PlanningPage.ts';

/**
 * Dragging an edge does not shrink a lane below this height; a lane that is already lower is not
 * shrunk further.
 */
const lowestLane = 40;

/** The page of a swimlane: lanes that share the height of the frame. */
export class SwimlanePage extends PlanningPage<SwimlaneProtocol, Lanes> {
  protected override readonly loadFailure = 'Failed to parse swimlane data:';
  /**
   * Empty when no lane is selected.
   */
  private selectedRowId = '';
  /** While the line under a lane is dragged. */
  private pulled: { readonly rowId: string; readonly by: number } | undefined;

  constructor() {
    super(swimlaneNames);
  }

  protected readonly commands: Handlers<SwimlaneProtocol['down']> & Partial<Handlers<CommonDown>> = {
    setheight: ({ height }) => Object.assign(this.host, { height }),
    addrow: () => this.addRow(),
    // Without a lane named in the message, the selected one is meant; the same holds for its
    // colour below.
    deleterow: ({ rowId }) => this.removeRow(rowId || this.selectedRowId),
    setrowcolor: ({ color }) => this.change(({ rows }) => rows.map((row) => Object.assign(row, { color }))),
    setselectedrowcolor: ({ color, rowId }) => this.updateRow(rowId || this.selectedRowId, { color }),
    setbordercolor: ({ color }) => this.set({ borderColor: color }),
    setfontcolor: ({ color }) => this.set({ fontColor: color }),
    clearedit: () => this.selectRow(''),
  };

  /**
   * The key listener ends with the signal. The default signal is never aborted, so then it lasts
   * as long as the page.
   */
  override connect(signal: AbortSignal = new AbortController().signal): void {
    super.connect(signal);
    addEventListener('keydown', (event) => this.press(event), { signal });
  }

  override escape(): boolean {
    // Read before the selection is cleared, so that the caller learns whether there was anything
    // to leave.
    const wasSelected = this.selectedRowId !== '';
    this.selectRow('');
    return wasSelected;
  }

  protected read(value: unknown): Lanes {
    return readLanes(value);
  }

  protected draw(): unknown {
    const { rows, settings } = this.document;
    // Drops a selection whose lane is gone or that a read-only page may not have. Although
    // selectRow asks for another drawing, this does not go round in circles: next time the id is
    // already empty and selectRow returns at once.
    if (this.readonly || this.getRowIndex(this.selectedRowId) < 0) this.selectRow('');
    // On the body, where a dragged lane has them too.
    for (const [name, color] of Object.entries(laneSettings))
      document.body.style.setProperty(`--${name}`, colorOr(Reflect.get(settings, name), color));
    // While an edge is dragged, the lanes are drawn with preview heights and the document stays as
    // it was.
    const heights = this.pulled ? this.heightsAfter(this.pulled.rowId, this.pulled.by) : this.heights;
    const order = dragging({ page: this, group: 'lanes', draggable: '.lane', handle: '.lane-label', drop: (drop) => this.moveRow(drop) });
    const first = html`<button class="qz-btn" @click=${() => this.addRow()}>Add lane</button>`;
    return html`<main class="swimlane" ${order}>
      ${repeat(
        rows,
        ({ id }) => id,
        (row, index) => this.lane(row, index, heights[index] ?? 1),
      )}
      ${rows.length > 0 || this.readonly ? nothing : first}
    </main>`;
  }

  /**
   * The height becomes the flex factor of the lane, so lanes of 100 and 300 take a quarter and
   * three quarters of the page whatever its size in pixels. The last lane has no edge to drag, as
   * none lies below to give or take height, and a single lane has no button for its removal.
   */
  private lane({ id, title, color }: Lane, index: number, height: number): unknown {
    const { length } = this.document.rows;
    const shown = title || newLane.title;
    const writing = { label: 'Lane title', text: shown, whenEmpty: newLane.title, write: (title: string) => this.updateRow(id, { title }) };
    // The click that ends a drag does not select, nor does one on a button or in the title field.
    const select = ({ target }: Event) => wasDragged() || (target as Element).closest('button, input') || this.selectRow(id);
    // Reaching a title with the keyboard selects its lane; focus that the browser does not show as
    // such is left to the click.
    const selectByKey = ({ target }: Event) => (target as Element).matches('h2:focus-visible') && this.selectRow(id);
    const tools = html`<div class="qz-float lane-tools">
        ${toolButton('Add lane below', 'plus', () => this.addRow(index + 1))}
        ${length > 1 ? toolButton('Remove lane', 'trash', () => this.removeRow(id)) : nothing}
      </div>
      ${index < length - 1 ? html`<i class="lane-edge" @pointerdown=${(press: PointerEvent) => this.pullEdge(press, id)}></i>` : nothing}`;
    return html`<section class="lane" data-id=${id} aria-label=${shown} ?data-selected=${id === this.selectedRowId}
      style="flex: ${height}; --color: ${colorOr(color, newLane.color)}" @click=${select} @focusin=${selectByKey}>
      <div class="lane-label">${this.title(id, writing, shown, 2)}</div>
      ${this.readonly ? nothing : tools}
    </section>`;
  }

  /** As the lanes lie on the canvas: together they are as high as the component. */
  private get heights(): number[] {
    // The running lower edge is rounded, not each height, so that rounding errors do not add up.
    // Lanes of 100, 100 and 100 in a component 400 high have edges at 133.3, 266.7 and 400,
    // rounded to 133, 267 and 400, which gives heights of 133, 134 and 133. Rounded one by one
    // they would come to 399.
    const scale = this.host.height / totalHeight(this.document.rows);
    let bottom = 0;
    return laneHeights(this.document.rows).map((height) => {
      const top = Math.round(bottom);
      bottom += height * scale;
      return Math.round(bottom) - top;
    });
  }

  /** What a lane gains, the one below it gives. */
  private heightsAfter(rowId: string, by: number): number[] {
    const { heights } = this;
    const index = this.getRowIndex(rowId);
    const [upper, lower] = [heights[index], heights[index + 1]];
    // An unknown lane, or the last one with none below it, leaves the heights as they are.
    if (upper === undefined || lower === undefined) return heights;
    // With heights of 100 and 60, pulling down by 50 gains only 20, for 120 and 40; pulling up by
    // 80 stops at -60, for 40 and 120. The inner bounds of 0 keep a lane that is already below the
    // minimum from being forced up to it.
    const gain = Math.round(Math.max(Math.min(0, lowestLane - upper), Math.min(by, Math.max(0, lower - lowestLane))));
    return heights.toSpliced(index, 2, upper + gain, lower - gain);
  }

  private setHeights(heights: readonly number[]): void {
    // Heights are matched to lanes by index, so this has to run before lanes are inserted or
    // removed.
    for (const [index, row] of this.document.rows.entries()) row.height = heights[index];
  }

  private pullEdge(press: PointerEvent, rowId: string): void {
    followPointer(press, {
      move: (_dx, dy) => {
        // Turns pixels of the page into units of the component: with a height of 400 shown on 800
        // pixels, a pull of 20 pixels counts as 10.
        this.pulled = { rowId, by: (dy * this.host.height) / innerHeight };
        this.redraw();
      },
      end: (isKept) => {
        // Stored before the preview is cleared, since the distance is read from it. A press
        // without a move counts as 0 and changes nothing.
        if (isKept) this.resizeRow(rowId, this.pulled?.by ?? 0);
        this.pulled = undefined;
        this.redraw();
      },
    });
  }

  private resizeRow(rowId: string, by: number): void {
    const heights = this.heightsAfter(rowId, by);
    // Compared first, so that a pull that ends where it began, or is stopped by the minimum, does
    // not count as a change.
    if (heights.join() !== this.heights.join()) this.change(() => this.setHeights(heights));
  }

  private getRowIndex(rowId: string): number {
    return this.document.rows.findIndex(({ id }) => id === rowId);
  }

  private updateRow(rowId: string, fields: Partial<Lane>): void {
    const row = this.document.rows[this.getRowIndex(rowId)];
    if (row) this.change(() => Object.assign(row, fields));
  }

  private addRow(atIndex = this.document.rows.length): void {
    if (this.readonly) return;
    const { length } = this.document.rows;
    // A new lane gets the average height: with three lanes in a component 600 high it is 200, and
    // the frame is then asked to grow to 800. The very first lane keeps the height of newLane.
    const row = { id: `row_${guidGenerator()}`, ...newLane, ...(length > 0 && { height: Math.round(this.host.height / length) }), flex: 1 };
    this.change(({ rows }) => {
      // Fixes the lanes at their present heights, so that they keep them once the frame has grown
      // by the new lane.
      this.setHeights(this.heights);
      rows.splice(atIndex, 0, row);
    });
    this.tell('sizechange', { height: this.host.height + row.height, render: true });
    this.startWriting(row.id);
  }

  private removeRow(rowId: string): void {
    const index = this.getRowIndex(rowId);
    // The last remaining lane cannot be removed.
    if (this.readonly || index < 0 || this.document.rows.length === 1) return;
    this.change(({ rows }) => {
      this.setHeights(this.heights);
      rows.splice(index, 1);
    });
    // Worked out after the removal, so the frame shrinks by the lane taken out, though not below
    // the lowest height of a swimlane.
    this.tell('sizechange', { height: Math.max(lowestSwimlane, totalHeight(this.document.rows)), render: true });
  }

  private moveRow(drop: Pick<Drop, 'id' | 'before'>): void {
    this.change(({ rows }) => moveWithin(rows, drop));
  }

  /** An empty id selects none. */
  private selectRow(rowId: string): void {
    // Stops repeated messages for the same selection. A read-only page may still deselect.
    if (rowId === this.selectedRowId || (rowId && this.readonly)) return;
    this.selectedRowId = rowId;
    if (rowId) this.post('rowselected', { rowId, rowColor: this.document.rows[this.getRowIndex(rowId)]?.color });
    else this.post('rowdeselected', {});
    this.redraw();
  }

  /** Up and down go from lane to lane; with Alt they move the selected one, with Shift its lower edge. */
  private press(event: KeyboardEvent): void {
    const id = this.selectedRowId;
    // Keys are left alone before the host is known, on a read-only page, when something else has
    // handled them and while text is being typed.
    if (!this.host || this.readonly || event.defaultPrevented || isCursorInTextInput()) return;
    const ids = this.document.rows.map((row) => row.id);
    const index = ids.indexOf(id);
    // The ids passed for a move are those that shall follow the lane. In a, b, c, d, moving b down
    // uses slice(3), which is d, and puts b after c. Moving up needs an index above 0, since
    // slice(-1) would pick the last lane.
    const keys: Record<string, () => unknown> = {
      // With none selected the index is -1, and both arrows go to the first lane. At either end
      // the selection stays.
      ArrowUp: () => this.selectRow(ids[Math.max(0, index - 1)] ?? id),
      ArrowDown: () => this.selectRow(ids[index + 1] ?? id),
      'Alt+ArrowUp': () => index > 0 && this.moveRow({ id, before: ids.slice(index - 1) }),
      'Alt+ArrowDown': () => this.moveRow({ id, before: ids.slice(index + 2) }),
      'Shift+ArrowUp': () => this.resizeRow(id, -10),
      'Shift+ArrowDown': () => this.resizeRow(id, 10),
      Delete: () => this.removeRow(id),
      Backspace: () => this.removeRow(id),
      F2: () => this.startWriting(id),
    };
    const act = keys[keyName(event)];
    if (!act) return;
    // Only keys with an action lose their usual effect, such as scrolling.
    event.preventDefault();
    act();
  }
}
