/*
 * Builds the toolbar and the settings panel of design frames. Both show the values of the first
 * selected frame; border and transparency are written through the panel's `edit`, a size through
 * the frame's own `setDesignSize`. The toolbar keeps one state, `isSizing`, which replaces its
 * usual controls by a row with two number fields. That row is opened from the size menu and goes
 * away when a size is applied, on cancelling, on closing, or when another frame is shown.
 */
import './designs.css';
import { render } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { ColorProperty } from '#common/widgets/controls.ts';
import { choosesWhole } from '#common/widgets/fields/choose-whole.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { closePopovers, openPopover } from '#common/widgets/popover.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import { GeneratingToolbar } from '../../base/GeneratingToolbar.ts';
import { colorRow, html, PropertiesPanel, switchBox, toggleButton, toolButton } from '../../base/kind.ts';
import type { Settings } from '../../base/Settings.ts';
import type { AnyPart } from '../../base/SettingsPart.ts';
import { placeInFrame } from '../place-in-frame.ts';
import { type AddedItem, designItems } from './added-items.ts';
import type { QZ_DesignFrame_ID } from './QZ_DesignFrame_ID.ts';
import { type FrameSize, postSizes, screenSizes } from './sizes.ts';

/**
 * In pixels, and still allowed itself. The two messages in `applySize` spell the number out, so
 * they have to change along with it.
 */
const smallest = 50;

/** The AI, the size, what can be added, and the look of the frame. */
export class QZ_DesignFrame_IDQuickSettings<C extends QZ_DesignFrame_ID = QZ_DesignFrame_ID> extends GeneratingToolbar<C> {
  /**
   * Protected, as is `added`, so that a derived toolbar can offer other entries with the same
   * menus.
   */
  protected readonly sizes: readonly FrameSize[] = [...screenSizes, ...postSizes];
  protected readonly added: readonly AddedItem[] = designItems;
  /**
   * Changing this draws nothing by itself; `askSize` therefore calls `renderNow` afterwards.
   */
  private isSizing = false;

  override controls() {
    // Its `value` is the colour at the time the controls are drawn, and the picker opened later
    // gets this same object.
    const border = borderOf(this);
    const pick = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, 'Border', border);
    return [
      toggleButton('Transparent', transparencyOf(this), 'droplet-off'),
      html`<button class="qz-tool frame-border" aria-label="Border colour" aria-haspopup="dialog" style="--color: ${border.value ?? 'transparent'}" @click=${pick}>
        <i></i>
      </button>`,
      toolButton('Size', 'aspect-ratio', ({ currentTarget }) => this.chooseSize(currentTarget as HTMLElement)),
      !qz_main.FILEMODE && qz_main.rtc && this.canIllustrate && toolButton('Render as a picture', 'photo-edit', () => this.renderPicture()),
      toolButton('Add to the frame', 'plus', ({ currentTarget }) => this.offerItems(currentTarget as HTMLElement)),
    ];
  }

  override show(items: readonly Owner[]): void {
    // Cleared before the base class takes over the new items, so the row for one frame's size does
    // not appear for another. Showing the same first frame again leaves the row open.
    if (items[0] !== this.items[0]) this.isSizing = false;
    super.show(items);
  }

  override close(): void {
    this.isSizing = false;
    super.close();
  }

  protected override shows(part: AnyPart): boolean {
    // There is no use in choosing a fill that is fully transparent. `QZ_DesignFrame_IDSettings`
    // has the same rule on another base class, so change both together.
    return super.shows(part) && !(part.title === 'Fill' && this.components[0]?.fillAlpha === 0);
  }

  /** Only a new design gets pictures. */
  protected override promptOptions(isNew: boolean): unknown {
    return isNew && this.canIllustrate && this.components[0]?.hasPictures ? this.imagesToggle() : '';
  }

  protected override requestFields(userPrompt: string, isConversion: boolean): object {
    return { ...super.requestFields(userPrompt, isConversion), enableImages: this.enableImages && this.canIllustrate };
  }

  protected override get takeover(): unknown {
    // The size row comes before whatever the base class would put in place of the controls.
    return this.isSizing ? this.sizeRow() : super.takeover;
  }

  private renderPicture(): void {
    const [frame] = this.components;
    // Without `rtc` the whole chain, `catch` included, is skipped and nothing happens.
    if (frame?.children.length) qz_main.rtc?.renderPicture(frame).catch(tellProblem);
    else display_ActionIndicator('There is nothing in this frame yet');
  }

  private chooseSize(anchor: HTMLElement): void {
    const [frame] = this.components;
    if (!frame) return;
    const { designWidth, designHeight } = frame;
    const sizes = this.sizes.map(({ label, width, height, icon }) => ({
      label,
      icon,
      hint: `${width} × ${height}`,
      checked: width === designWidth && height === designHeight,
      // An undefined label leaves the title as it is, which frames with `keepsTitle` rely on.
      run: () => frame.setDesignSize(width, height, frame.keepsTitle ? undefined : label),
    }));
    openMenu(anchor, [...sizes, 'line', { label: 'Custom size…', run: () => this.askSize(true) }]);
  }

  private sizeRow(): unknown {
    const { designWidth, designHeight } = this.components[0] ?? {};
    const press = (event: KeyboardEvent) => {
      if (event.key === 'Escape') this.askSize(false);
      if (event.key !== 'Enter') return;
      event.preventDefault();
      this.applySize();
    };
    // Lit writes `.value` again only when the bound value differs from the last one, so a redraw
    // of the row keeps what has been typed while the frame's size stays the same.
    const field = (label: string, value: number | undefined) =>
      html`<span class="qz-field frame-size"><input aria-label=${label} inputmode="numeric" .value=${String(value ?? '')} @focus=${choosesWhole} @keydown=${press} /></span>`;
    return [
      field('Width', designWidth),
      html`<span class="qz-quiet">×</span>`,
      field('Height', designHeight),
      toolButton('Apply', 'check', () => this.applySize()),
      toolButton('Cancel', 'x', () => this.askSize(false)),
    ];
  }

  private askSize(isSizing: boolean): void {
    this.isSizing = isSizing;
    // The fields have to be drawn before they can be sought below. The first match is the width.
    // When the row has been closed there is no match, and nothing gets the focus.
    this.renderNow();
    const field = this.element.querySelector<HTMLInputElement>('.frame-size > input');
    field?.focus();
    field?.select();
  }

  private applySize(): void {
    const [frame] = this.components;
    // Relies on the order of the inputs in the toolbar: width first, then height. Another input
    // before them would shift both values. Rounding comes before the check, so "49.6" counts as
    // 50.
    const [width = 0, height = 0] = Array.from(this.element.querySelectorAll('input'), ({ value }) => Math.round(Number(value)));
    // Negated because text that is no number gives NaN, for which `width < smallest` would be
    // false and let it through. An empty field gives 0 and fails too. The row stays open after a
    // message, so the entry can be corrected.
    if (!(width >= smallest)) return void alert('Width should be atleast 50px');
    if (!(height >= smallest)) return void alert('Height should be atleast 50px');
    frame?.setDesignSize(width, height, frame.keepsTitle ? undefined : 'Design');
    this.askSize(false);
  }

  /** A click puts one into the middle of the frame, a drag to where it is dropped. */
  private offerItems(anchor: HTMLElement): void {
    const list = Object.assign(document.createElement('div'), { className: 'qz-menu', role: 'menu' });
    const add = (kind: string) => {
      // Closed at once, without waiting for the component, which is made asynchronously.
      closePopovers();
      void this.addItem(kind);
    };
    const drag = (event: PointerEvent, kind: string) => this.editor.dragThisComp(event, kind);
    const row = ({ kind, label, icon: name }: AddedItem) =>
      html`<button class="qz-row" role="menuitem" @click=${() => add(kind)} @pointerdown=${(event: PointerEvent) => drag(event, kind)}>
        ${icon(name)}<span class="qz-clip">${label}</span>
      </button>`;
    render(this.added.map(row), list);
    openPopover(anchor, list);
  }

  private async addItem(kind: string): Promise<void> {
    // Taken before the wait, so a selection that changes meanwhile does not send the component to
    // another frame.
    const [frame] = this.components;
    const component = frame && (await this.editor.newComponent(kind));
    // Asked after the wait, since the frame may have left its page by then.
    if (!component || !frame.onPage || !this.editor.isHandlingPointer) return;
    placeInFrame(this.editor, frame, { components: [component], add: (x, y) => this.editor.placeComponent(component, { x, y }) });
  }
}

export class QZ_DesignFrame_IDSettings<C extends QZ_DesignFrame_ID = QZ_DesignFrame_ID> extends PropertiesPanel<C> {
  /**
   * Uses the same two helpers as the toolbar, so both places read and write these properties
   * alike.
   */
  override controls() {
    return [colorRow('Border', borderOf(this)), switchBox('Transparent', transparencyOf(this), { width: 'wide' })];
  }

  protected override shows(part: AnyPart): boolean {
    return super.shows(part) && !(part.title === 'Fill' && this.components[0]?.fillAlpha === 0);
  }
}

/** All take the opposite of what the first one has. */
const transparencyOf = <C extends QZ_DesignFrame_ID>(panel: Settings<C>) => ({
  value: panel.components[0]?.fillAlpha === 0,
  // Switching it off sets full opacity: a frame at 0.4 that is made transparent and back ends at
  // 1.
  write: (isTransparent: boolean) => panel.edit((frame) => Object.assign(frame, { fillAlpha: isTransparent ? 0 : 1 })),
});

/** One colour on all sides, which is kept without an opacity. */
function borderOf<C extends QZ_DesignFrame_ID>(panel: Settings<C>): ColorProperty {
  // Cuts "#11223380" to "#112233". The array is made per frame, so several selected frames do not
  // share one.
  const assign = (color: string) => (frame: C) => void Object.assign(frame, { borderColors: Array(5).fill(color.slice(0, 7)) });
  return {
    isOpaque: true,
    value: panel.components[0]?.borderColors[0],
    write: (color) => panel.edit(assign(color)),
    // Goes through the same `assign`, so the preview shows the colour that `write` would set.
    preview: (color) => panel.preview(assign(color)),
  };
}
