import { loadedKinds } from '../components/base/kinds.ts';
import { PropertiesPanel } from '../components/base/PropertiesPanel.ts';
import type { QuickToolbar } from '../components/base/QuickToolbar.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import { followers, renderSoon } from '../components/base/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

type Panel = PropertiesPanel | QuickToolbar;
type PanelClass<Shown extends Panel> = new (editor: EditorController) => Shown;

/** Each panel of an editor is built once and filled again. */
const builtPanels = new WeakMap<EditorController, Map<PanelClass<Panel>, Panel>>();

/** The properties panel and the quick toolbar of what is selected. */
export const panelOperations = {
  /** Shows the full panel and the quick toolbar for these components; without any, both close. */
  showSettings(components: readonly QZ_Component[]): void {
    const [first] = components;
    const kind = first && loadedKinds.get(first.NAME);
    this.lastSetting = show(this, this.lastSetting, first && (kind?.Settings ?? PropertiesPanel), components);
    const next = show(this, this.lastQuickSetting, kind?.QuickSettings, components);
    if (next !== this.lastQuickSetting) this.lastQuickSetting?.close();
    this.lastQuickSetting = next;
    this.redraw();
  },

  /** Shows the present values in the open panel, as it does by itself after one of its components was drawn. */
  updateFullSettings(): void {
    if (this.lastSetting) renderSoon(this.lastSetting);
  },

  updateQuickSettings(): void {
    if (this.lastQuickSetting) renderSoon(this.lastQuickSetting);
  },

  closeAllSettings(): void {
    this.showSettings([]);
  },

  /** Closes the sections of all panels, or opens them. */
  toggleSettingSections(): void {
    this.toggleSettingSectionState = !this.toggleSettingSectionState;
    this.rememberToggleSettings.clear();
    this.updateFullSettings();
  },
} satisfies ThisType<EditorController>;

function show<Shown extends Panel>(
  editor: EditorController,
  last: Shown | null,
  Panel: PanelClass<Shown> | undefined,
  components: readonly QZ_Component[],
): Shown | null {
  if (last) followers.delete(last);
  if (!Panel) return null;
  const built = builtPanels.get(editor) ?? new Map<PanelClass<Panel>, Panel>();
  const panel = (built.get(Panel) as Shown | undefined) ?? new Panel(editor);
  builtPanels.set(editor, built.set(Panel, panel));
  panel.components = components;
  followers.add(panel);
  panel.renderNow();
  return panel;
}
