/*
 * Puts a chosen template onto the board and then moves the view so that the placed components fill
 * most of it. The item comes from `currentStoreItem`, which the caller sets before the import;
 * items that are not templates go the inherited way.
 */
import { QZ_StoreController } from '#editor/features/store/QZ_StoreController.ts';
import { boxAround } from '#editor/model/box-around.ts';
import { isPresent, type Owner } from '#editor/model/PropertyStore.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** How much of the view a template may fill. */
const share = 0.85;

/** `qz_main.storeController` of a board, whose store screen has power-ups only: its templates have a dialog of their own. */
export class BoardStoreController extends QZ_StoreController {
  declare readonly editor: BoardController;

  constructor(editor: BoardController) {
    super(editor);
  }

  override async openStore(kind?: string): Promise<void> {
    if (kind === 'powerup') await super.openStore(kind);
  }

  override async importTemplateHandler(event: unknown = null, x?: number, y?: number): Promise<Owner[]> {
    // The item is read before the first await, so a later change of `currentStoreItem` does not
    // alter what this call places.
    const { editor, currentStoreItem: item } = this;
    if (item?.itemType !== 'template') return super.importTemplateHandler(event, x, y);
    // Without the right to add, the answer is an empty list and the board is not switched to
    // editing.
    if (!editor.rights.mayAdd) return [];
    if (!editor.isEditing) await editor.switchMode();
    editor.makeWayForTool();
    const placed = await editor.loadDBComponent(item.id, x, y);
    this.navigateToPlaced(placed);
    return placed;
  }

  navigateToPlaced(placed: readonly Owner[]): void {
    const components = this.editor.page?.groupManager.componentsOf(placed) ?? [];
    // Components without a width or height would distort the box; if no others were placed, the
    // view stays where it is.
    const shown = components.filter((component) => isPresent(component) && component.width > 0 && component.height > 0);
    if (shown.length === 0) return;
    const box = boxAround(shown);
    // The box grows about its centre: a width of 850 becomes 850 / 0.85 = 1000, and x moves left
    // by (1000 - 850) / 2 = 75.
    const [width, height] = [box.width / share, box.height / share];
    this.editor.flyToBox({ x: box.x - (width - box.width) / 2, y: box.y - (height - box.height) / 2, width, height }, 'instant');
  }
}
