import { loadedKinds } from '../components/base/kinds.ts';
import { PropertiesPanel } from '../components/base/PropertiesPanel.ts';
import { QuickToolbar } from '../components/base/QuickToolbar.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import { renderSoon } from '../components/base/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

type Panel = PropertiesPanel | QuickToolbar;
type PanelClass<Shown extends Panel> = new (editor: EditorController) => Shown;

/** Each panel of an editor is built once and filled again. */
const builtPanels = new WeakMap<EditorController, Map<PanelClass<Panel>, Panel>>();

/** The properties panel and the quick toolbar of what is selected. */
export const panelOperations = {
  /** Shows the full panel and the quick toolbar for these components; without any, both close. */
  showSettings(components: readonly QZ_Component[]): void {
    const [name, other] = new Set(components.map((component) => component.NAME));
    const kind = name && !other ? loadedKinds.get(name) : undefined;
    const [panel, toolbar] = [this.lastSetting, this.lastQuickSetting];
    this.lastSetting = name ? fill(this, kind?.Settings ?? PropertiesPanel, components) : null;
    this.lastQuickSetting = name ? fill(this, kind?.QuickSettings ?? QuickToolbar, components) : null;
    if (toolbar !== this.lastQuickSetting) toolbar?.close();
    if (panel === this.lastSetting) return;
    panel?.close();
    this.redraw();
  },

  closeAllSettings(): void {
    this.showSettings([]);
  },

  /** Shows the present values in the open panel, as it does by itself after one of its components was drawn. */
  updateFullSettings(): void {
    if (this.lastSetting) renderSoon(this.lastSetting);
  },

  updateQuickSettings(): void {
    if (this.lastQuickSetting) renderSoon(this.lastQuickSetting);
  },

  /** Closes the sections of all panels, or opens them. */
  toggleSettingSections(): void {
    this.toggleSettingSectionState = !this.toggleSettingSectionState;
    this.rememberToggleSettings.clear();
    this.updateFullSettings();
  },
} satisfies ThisType<EditorController>;

function fill<Shown extends Panel>(editor: EditorController, Panel: PanelClass<Shown>, components: readonly QZ_Component[]): Shown {
  const built = builtPanels.get(editor) ?? new Map<PanelClass<Panel>, Panel>();
  const panel = (built.get(Panel) as Shown | undefined) ?? new Panel(editor);
  builtPanels.set(editor, built.set(Panel, panel));
  panel.show(components);
  return panel;
}
