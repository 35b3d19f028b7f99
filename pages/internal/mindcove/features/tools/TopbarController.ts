import './tools.css';
import { render } from 'lit';
import { closePopovers, openPopover } from '#common/widgets/popover.ts';
import { type Placeable, startPlacing } from '#editor/canvas/input/start-placing.ts';
import { noteValues } from '#editor/components/base/note-values.ts';
import { boxAround, outerBox } from '#editor/model/box-around.ts';
import { isPresent, type Owner } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { runGesture } from '#stage/run-gesture.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { AddAnything } from './AddAnything.ts';
import { Assets, type LibraryType } from './Assets.ts';
import { boardComponentRegistry } from './registry.ts';
import { framesMenu, shapesMenu, stationeryMenu } from './small-menus.ts';

/** The menus of the pill, by the ids of their buttons. */
export type PillMenu = 'qzAddAnythingBtn' | 'qzStationeryBtn' | 'qzShapesBtn' | 'qzAssetsBtn' | 'qzFramesBtn';

const smallMenus = { qzStationeryBtn: stationeryMenu, qzShapesBtn: shapesMenu, qzFramesBtn: framesMenu };

/** The components that are not remembered as used last: they come with something else, or need more than a click. */
const neverRecent = new Set([
  'QZ_ImageComp',
  'QZ_MemberItem_ID',
  'QZ_ConnectorPath',
  'QZ_AudioCommentComp',
  'QZ_VideoCommentComp',
  'QZ_CommentComp',
  'QZ_ReactionComp',
]);

/** Opens the menus of the tool pill, one at a time, and adds what is picked in them. */
export class TopbarController {
  /** The kinds that were added last, the newest first. */
  recentComp: readonly string[] = [];
  /** What was selected when the open menu put that away. */
  private chosen: readonly Owner[] = [];
  private readonly addAnything = new AddAnything(this);
  readonly assets = new Assets(this);

  constructor(readonly editor: BoardController) {}

  toggleMenu(menu: PillMenu, isForTile = false): void {
    const button = document.getElementById(menu);
    if (!button || !this.editor.rights.mayAdd) return;
    const wasOpen = button.ariaExpanded === 'true';
    this.chosen = this.editor.selectedItems;
    this.editor.makeWayForTool();
    // By its own button it adds to the board, whatever a tile has asked for.
    if (menu === 'qzAddAnythingBtn' && !isForTile) {
      qz_main.artifactLibrary?.clearPickTarget();
      this.addAnything.compMode = 'components';
    }
    if (wasOpen) return;
    const element = Object.assign(document.createElement('div'), { className: 'qz-popover board-menu palette', role: 'dialog' });
    element.ariaLabel = button.ariaLabel;
    if (menu === 'qzAddAnythingBtn') this.addAnything.showIn(element);
    else if (menu !== 'qzAssetsBtn') render(smallMenus[menu](this), element);
    openPopover(button, element);
    if (menu === 'qzAssetsBtn') void this.assets.showIn(element);
    // A user who goes on to the board without choosing a colour wants a note all the same.
    if (menu === 'qzStationeryBtn') void this.editor.drawThisComp('QZ_Note2', undefined, noteValues());
  }

  openLibraryType(type: LibraryType): void {
    this.closeAllTopMenus();
    this.assets.lastLibraryOpened = type;
    this.toggleMenu('qzAssetsBtn');
  }

  /** The library of artifacts, from which a tile takes one. */
  openArtifacts(): void {
    this.closeAllTopMenus();
    this.addAnything.compMode = 'artifacts';
    this.toggleMenu('qzAddAnythingBtn', true);
  }

  closeAllTopMenus(): void {
    closePopovers();
  }

  /** Adds a component in the middle of the view, which follows when it is larger. */
  async add(type: string, values?: object, then?: (component: QZ_Component) => void): Promise<void> {
    const show = (component: QZ_Component) => {
      this.editor.flyToComp(component);
      then?.(component);
    };
    await this.editor.addIdeaComp(type, show, values);
  }

  /** A section comes around the things that were selected. One alone is what was made last, and not meant. */
  async addFrame(type: string): Promise<void> {
    const { editor } = this;
    const items = this.chosen.filter(isPresent);
    this.add2RecentComp(type);
    if (type !== 'QZ_Section' || items.length < 2 || !editor.isEditing) return this.add(type);
    const { x, y, width, height } = boxAround(items.map(outerBox));
    const [margin, heading] = [24, 44];
    const esize = { width: width + 2 * margin, height: height + heading + 2 * margin };
    editor.makeWayForTool();
    await editor.invokeComponent(type, 'new', x - margin, y - heading - margin, { values: { esize } });
  }

  /** The next click on the board places one, and the next drag draws it. */
  draw(type: string, values: object = {}): Promise<void> {
    this.editor.makeWayForTool();
    return this.editor.drawThisComp(type, undefined, values);
  }

  /** A press on a card: dragged, it brings its component to where it is dropped. */
  drag(press: PointerEvent, type: string, values: object = {}): void {
    const { editor } = this;
    const load = async (): Promise<Placeable | null> => {
      const component = await editor.newComponent(type);
      if (!component) return null;
      const add = (x: number, y: number) => {
        if (!editor.rights.mayAdd) return;
        editor.placeComponent(component, { x, y });
        this.add2RecentComp(type);
      };
      editor.startWith(component, values);
      editor.inkOnDark.mark(component);
      return { components: [component], add };
    };
    this.dragLoaded(press, load);
  }

  /** A press on a card whose component is loaded in a way of its own. */
  dragLoaded(press: PointerEvent, load: () => Promise<Placeable | null>): void {
    const { editor } = this;
    if (press.button !== 0) return;
    runGesture(press, editor.lifetime, () => {
      editor.makeWayForTool();
      return startPlacing(editor, load());
    });
  }

  add2RecentComp(type: string): void {
    if (neverRecent.has(type) || !boardComponentRegistry.some(({ n }) => n === type)) return;
    this.recentComp = [type, ...this.recentComp.filter((other) => other !== type)].slice(0, 4);
  }
}

declare global {
  interface QZ_Main {
    topbarController?: TopbarController;
  }
}
