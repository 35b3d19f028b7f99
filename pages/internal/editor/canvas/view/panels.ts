import { getCookie, setCookie } from '#common/utils/cookies.ts';
import type { Point } from '#common/utils/geometry.ts';
import { afterPaint, inNextFrame } from '#common/utils/next-frame.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { isGestureUnderWay } from '#stage/run-gesture.ts';
import { type Kind, loadedKinds } from '../../components/base/kinds.ts';
import { PropertiesPanel } from '../../components/base/PropertiesPanel.ts';
import { QuickToolbar } from '../../components/base/QuickToolbar.ts';
import { QZ_GroupSettings } from '../../components/base/QZ_GroupSettings.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { renderSoon } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { focusTool } from '../modes/focusing.ts';
import type { WritableEditor } from '../WritableEditor.ts';

type Panel = PropertiesPanel | QuickToolbar;
type PanelClass<Shown extends Panel> = new (editor: EditorController) => Shown;

const thousands = 2000;

/** Each panel of an editor is built once and filled again. */
const builtPanels = new WeakMap<EditorController, Map<PanelClass<Panel>, Panel>>();

/** The properties panel and the quick toolbar of what is selected. */
export const propertiesPanelOperations = {
  /** Shows the full panel and the quick toolbar for selected components and groups; without any, both close. */
  openSetting(items: readonly Owner[]): void {
    if (this.textEditor && !items.includes(this.textEditor.component)) this.stopEditingText();
    const toolbar = this.lastQuickSetting;
    // The toolbar first: it measures the canvas, and would have the browser lay out a panel that was just filled.
    this.lastQuickSetting = items.length > 0 ? fill(this, kindOf(items).QuickSettings ?? QuickToolbar, items) : null;
    if (toolbar !== this.lastQuickSetting) toolbar?.close();
    this.openPanel(items);
  },

  /** The full panel alone. */
  openPanel(items: readonly Owner[]): void {
    const panel = this.lastSetting;
    this.lastSetting = items.length > 0 && this.opensFullPanel ? fill(this, kindOf(items).Settings ?? PropertiesPanel, items) : null;
    if (panel === this.lastSetting) return;
    panel?.close();
    if (panel?.element !== this.lastSetting?.element) this.redraw();
  },

  /**
   * Whether the panel stands beside the canvas whatever is selected, as it does while somebody edits: the page never has to make room for
   * it.
   */
  get keepsPanelOpen(): boolean {
    return this.view !== null && this.isEditing && this.opensFullPanel && !this.viewAdvancedSetting && !qz_main.noSidebarMode;
  },

  /** What another editor adds to the end of every quick toolbar. */
  quickTools(items: readonly Owner[]): unknown {
    return focusTool(this, items);
  },

  /** What is selected inside a component has the place of its panel; null gives that back. */
  showInsidePanel(panel: HTMLElement | null): void {
    if (this.insidePanel === panel) return;
    this.insidePanel = panel;
    this.redraw();
  },

  /** The quick toolbar stays at this place; with null it follows the selection again. */
  keepToolbarAt(place: Point | null): void {
    this.settingManualPlace = place;
    this.lastQuickSetting?.renderNow();
  },

  closeAllSettings(): void {
    this.disableCropMode();
    closePopovers();
    this.openSetting([]);
  },

  closeQuickSettings(): void {
    this.lastQuickSetting?.close();
    this.lastQuickSetting = null;
  },

  /** Shows the present values in the open panel, as it does by itself after one of its components was drawn. */
  updateFullSettings(): void {
    if (this.lastSetting) renderSoon(this.lastSetting);
  },

  updateQuickSettings(): void {
    if (this.lastQuickSetting) renderSoon(this.lastQuickSetting);
  },

  /** Shows the toolbar if the user last chose it, or if the window has no panel at its side. */
  setQuickSettings(): void {
    this.showQuickSettings = getCookie('showquicksettings') === 'true' || qz_main.noSidebarMode || !this.opensFullPanel;
  },

  /** Shows the full panel in mini mode when the user asks for it, and closes it when asked again. */
  showAdvancedSettings(): void {
    if (!qz_main.noSidebarMode) return;
    this.viewAdvancedSetting = !this.viewAdvancedSetting;
    this.updateQuickSettings();
    this.redraw();
  },

  hideAdvancedSettings(): void {
    if (this.viewAdvancedSetting) this.showAdvancedSettings();
  },

  /** The choice holds for the next windows too. */
  toggleQuickSettings(): void {
    this.showQuickSettings = !this.showQuickSettings;
    setCookie('showquicksettings', String(this.showQuickSettings));
    this.updateFullSettings();
    this.updateQuickSettings();
  },

  /** Closes the sections of all panels, or opens them. */
  toggleSettingSections(): void {
    this.toggleSettingSectionState = !this.toggleSettingSectionState;
    this.rememberToggleSettings.clear();
    this.updateFullSettings();
  },
} satisfies ThisType<WritableEditor>;

/** Builds the panel while nobody waits for it: the first selection would take several times as long as any other. */
export function preparePanel(editor: EditorController): void {
  const [component] = editor.page?.childComponents.data ?? [];
  if (component && !editor.lastSetting && editor.keepsPanelOpen) fill(editor, PropertiesPanel, [component]).close();
}

/**
 * Opens the panels in the next frame, after much of the page has changed: the toolbar measures the canvas, which has all of that laid out.
 * Of thousands the outlines show before, since the panels ask each of them for its values.
 */
export function openSettingSoon(editor: EditorController): void {
  const open = () => editor.draggedComponents.length === 0 && editor.openSetting(editor.selectedItems);
  if (editor.componentSelect.length < thousands) inNextFrame(open);
  else void afterPaint().then(open);
}

/** Opens the panel while the button is still down, so that it is there with the release. The outline and a drag go first. */
export async function openPanelAhead(editor: EditorController, released: AbortSignal): Promise<void> {
  await afterPaint();
  if (released.aborted || isGestureUnderWay() || !editor.keepsPanelOpen) return;
  // A toolbar that shows waits for the release, as it would flash up before a drag.
  if (editor.showQuickSettings) editor.openPanel(editor.selectedItems);
  else editor.openSetting(editor.selectedItems);
}

/** The panels of the kind that all items have in common. */
function kindOf(items: readonly Owner[]): Partial<Kind> {
  const [name = '', other] = new Set(items.map((item) => (isGroup(item) ? 'group' : item.NAME)));
  if (other) return {};
  return (name === 'group' && items.length === 1 ? { Settings: QZ_GroupSettings } : loadedKinds.get(name)) ?? {};
}

function fill<Shown extends Panel>(editor: EditorController, Panel: PanelClass<Shown>, items: readonly Owner[]): Shown {
  const built = builtPanels.get(editor) ?? new Map<PanelClass<Panel>, Panel>();
  const panel = (built.get(Panel) as Shown | undefined) ?? new Panel(editor);
  builtPanels.set(editor, built.set(Panel, panel));
  panel.show(items);
  return panel;
}
