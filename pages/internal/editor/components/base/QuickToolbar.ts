import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { areOverlapping, type Box, boxBetween } from '#common/utils/geometry.ts';
import { toggleButton, toolButton } from '#common/widgets/controls.ts';
import { dragFloating } from '#common/widgets/drag-floating.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { markWork } from '#common/widgets/place-beside-work.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { toolbarParts } from '../settingparts/index.ts';
import { Panel } from './Panel.ts';
import type { AnyPart } from './SettingsPart.ts';

/** Floats beside the selected components, with a button for each part: first how they look, then what is done with them. */
export class QuickToolbar<C extends QZ_Component = QZ_Component> extends Panel<C> {
  readonly parts: readonly AnyPart[] = toolbarParts.map((Part) => new Part(this as never));
  /** Lies over what shows of the selection and scrolls with it; the style sheet keeps the toolbar beside it. */
  private readonly anchor = Object.assign(document.createElement('i'), { className: 'editor-selection-anchor' });

  constructor(editor: EditorController) {
    super(editor);
    markWork(this.anchor);
    Object.assign(this.element, { className: 'qz-float editor-quick-settings', role: 'toolbar', ariaLabel: 'Quick settings' });
    editor.canvas.holder.addEventListener('scrollend', () => this.anchor.isConnected && this.followScroll(), { signal: editor.lifetime });
  }

  override show(items: readonly Owner[]): void {
    super.show(items);
    if (this.element.isConnected) return;
    this.editor.canvas.outlines.append(this.anchor);
    this.editor.canvas.floats.append(this.element);
  }

  override close(): void {
    super.close();
    closePopovers(this.element);
    this.element.remove();
    this.anchor.remove();
  }

  override renderNow(): void {
    this.placeAnchor();
    const isHidden = !this.editor.showQuickSettings && !this.takeover;
    // Written again, it would have the browser draw another frame.
    if (this.element.hidden !== isHidden) this.element.hidden = isHidden;
    if (isHidden) return;
    const { settingManualPlace } = this.editor;
    this.element.style.setProperty('--left', settingManualPlace && `${settingManualPlace.x}px`);
    this.element.style.setProperty('--top', settingManualPlace && `${settingManualPlace.y}px`);
    this.element.classList.toggle('is-placed', settingManualPlace !== null);
    // On a dark board the dark ink of a component shows light, and so does the sign of its colour.
    const isLightened = this.components[0]?.element.matches('.has-dark-board .is-lightened') === true;
    this.element.classList.toggle('is-for-lightened', isLightened);
    const buttons = () => [
      this.parts.map((part) => (part.isAction ? '' : this.buttonOf(part))),
      this.content,
      this.lastButtons(),
      this.editor.quickTools(this.items),
    ];
    render([this.grip, this.takeover ?? buttons()], this.element);
  }

  private followScroll(): void {
    this.placeAnchor();
    // The browser finds the place of the toolbar as if the view were where it was when that came, until it shows anew.
    this.element.style.display = 'none';
    void this.element.offsetWidth;
    this.element.style.display = '';
  }

  private placeAnchor(): void {
    const { SCALE } = this.editor;
    const view = this.editor.areaAround(0);
    // The toolbar begins where this does, and never at the very edge.
    const margin = 8 / SCALE;
    const inSight = { ...view, x: view.x + margin, width: view.width - 2 * margin };
    const { x, y, width, height } = shownPart(boxAround(this.items.map(outerBox)), inSight);
    const inPixels = (length: number) => `${length * SCALE}px`;
    Object.assign(this.anchor.style, { left: inPixels(x), top: inPixels(y), width: inPixels(width), height: inPixels(height) });
  }

  /** What stands in the place of the buttons for a while. */
  protected get takeover(): unknown {
    return this.editor.textEditor?.toolbar();
  }

  protected buttonOf(part: AnyPart): unknown {
    return this.shows(part) ? part.button() : '';
  }

  /** What the kind has besides, before the menu that all components have. */
  protected get rareItems(): MenuItem[] {
    return [];
  }

  private lastButtons(): unknown[] {
    const { editor } = this;
    const advanced = { value: editor.viewAdvancedSetting, write: () => editor.showAdvancedSettings() };
    return [
      html`<i class="qz-split"></i>`,
      this.parts.map((part) => (part.isAction ? this.buttonOf(part) : '')),
      qz_main.noSidebarMode && editor.opensFullPanel ? toggleButton('All properties', advanced, 'adjustments-horizontal') : '',
      toolButton('More', 'dots', ({ currentTarget }) => editor.showComponentMenu(currentTarget as HTMLElement, null, this.rareItems)),
    ];
  }

  private readonly grip = html`<span
    class="editor-grip"
    title="Drag to move. A double click puts it back"
    @pointerdown=${(event: PointerEvent) => dragFloating(event, this.element, (place) => this.editor.keepToolbarAt(place))}
    @dblclick=${() => this.editor.keepToolbarAt(null)}
    >${icon('grip-vertical')}</span
  >`;
}

/** The part of a selection that the window shows, if it reaches far beyond. One that is out of sight stays whole. */
function shownPart(box: Box, view: Box): Box {
  if (!areOverlapping(box, view)) return box;
  const from = { x: Math.max(box.x, view.x), y: Math.max(box.y, view.y) };
  const to = { x: Math.min(box.x + box.width, view.x + view.width), y: Math.min(box.y + box.height, view.y + view.height) };
  return boxBetween(from, to);
}
