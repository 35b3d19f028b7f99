/*
 * Shows a searchable pop-up of themes and puts the chosen one on the selected components. The
 * pop-up is drawn at once with a placeholder and again when the list arrives or fails. Choosing a
 * tile closes it, loads the theme's markup, reads the properties from it and assigns them in one
 * edit. Lists are kept by kind and markup by id for as long as the controller lives.
 */
import { matchesSearch } from '#contract/search.ts';
import './themes.css';
import { html, nothing, render } from 'lit';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { assetURL } from '#common/records/asset-addresses.ts';
import { searchField } from '#common/widgets/controls.ts';
import { TileGrid } from '#common/widgets/lists/TileGrid.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { skeleton } from '#common/widgets/progress.ts';
import type { ThemeItem } from '#contract/managers/QZ_WireframeStoreManager.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { assignStyles } from '../../canvas/edit/styling.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
import { readProperty } from '../../model/saved/property-element.ts';

/** Offers the themes of a kind, and gives one to the selected components. Lists and themes are fetched once. */
export class ThemeController {
  /**
   * Filled only after a fetch succeeds, so a list that failed is asked for again at the next
   * opening.
   */
  private readonly compTemplates = new Map<string, ThemeItem[]>();
  private readonly cachedThemeComponents = new Map<string, string>();

  constructor(private readonly editor: EditorController) {}

  /** Each list has its own pop-up, so a late answer never shows for another kind. */
  async listThemeTemplates(type: string, anchor: HTMLElement): Promise<void> {
    const element = Object.assign(document.createElement('div'), {
      className: 'qz-popover qz-tiles-popover themes',
      role: 'dialog',
      ariaLabel: 'Themes',
    });
    const grid = new TileGrid<ThemeItem>({
      label: 'Themes of this kind',
      name: ({ name }) => name,
      face: ({ id, name }) =>
        html`<img alt="" src=${assetURL.cdn(`dbcomponents/thumbnails/${id}.png`)} /><span class="qz-clip">${name}</span>`,
      take: ({ id }) => {
        closePopover(anchor);
        return this.applyTheme(id).catch(tellProblem);
      },
    });
    let [search, problem] = ['', ''];
    // Without an argument it keeps the current search, so what the user typed while the list was
    // loading is applied to it.
    const show = (text = search) => {
      search = text;
      const items = this.compTemplates.get(type)?.filter(({ name }) => matchesSearch(name, text));
      // No items yet means that the list is loading or has failed; the problem, once set, takes
      // the place of the placeholder.
      const note = items ? 'No theme has this name.' : problem || skeleton();
      render(
        html`<div class="qz-side-tools" @keydown=${grid.followSearch}>${searchField('Search themes', { value: text, write: show })}</div>
          ${items?.length ? nothing : html`<div class="qz-tiles-note">${note}</div>`}${grid.element}`,
        element,
      );
      grid.show([{ items: items ?? [], size: [84, 80] }]);
    };
    show();
    // Nothing is fetched if the pop-up did not open or the list is already here.
    if (!openPopover(anchor, element) || this.compTemplates.has(type)) return;
    try {
      this.compTemplates.set(type, await QZ_WireframeStoreManager.listThemeComponents(type));
    } catch (error) {
      problem = problemText(error);
    }
    show();
  }

  /** Applies a theme to what was selected when the user chose it. */
  private async applyTheme(id: string): Promise<void> {
    // Read before the wait, since the selection and the page can change while the theme loads.
    const { lastSetting, projectObj, page } = this.editor;
    const targets = lastSetting?.components;
    if (!targets) return;
    const project = projectObj && { id: projectObj.id, company: projectObj.company };
    const data =
      this.cachedThemeComponents.get(id) ??
      (await QZ_WireframeStoreManager.loadDBComponent(id, project, qz_main.FILEMODE ?? false, false))?.data;
    if (!data) return;
    // Kept even if the page has changed meanwhile: the next use of this theme needs no request.
    // Only the applying depends on the page.
    this.cachedThemeComponents.set(id, data);
    if (this.editor.page === page) importThemeComponent(data, targets);
  }
}

/** A theme changes the look, in one undo step. Text and place stay. */
function importThemeComponent(xml: string, targets: readonly QZ_Component[]): void {
  // Takes the direct settings of the first component, not those of components nested in it. Markup
  // without a component gives no properties.
  const properties = parseMarkup(xml).querySelector('component')?.querySelectorAll(':scope > settings > property') ?? [];
  // If a name occurs twice, the later value wins.
  const values = Object.fromEntries(Array.from(properties, (property) => [property.getAttribute('name'), readProperty(property)]));
  QZ_ChangeManager.edit(targets, (component) => assignStyles(component, values));
}

declare global {
  interface QZ_Main {
    themeController?: ThemeController;
  }
}
