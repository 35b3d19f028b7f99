import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { shared, shell } from '#common/shell.ts';
import { IsMacPlatform } from '#common/utils/platform.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { alert } from '#common/widgets/questions.ts';
import { isEditorPage } from './editor-pages.ts';
import { isWorkspacePage } from './workspaces/layout.ts';

/** A menu of a window's bar. Its items are made when it opens, so they are never out of date. */
export interface TopMenu {
  label: string;
  icon?: IconName;
  items(): MenuItem[] | Promise<MenuItem[]>;
}

/** What a preview's menu asks of its editor. */
interface Zoomable {
  zoomPlus(): void;
  zoomMinus(): void;
  viewFullSize(): void;
}

export const dashboard_template = (): TopMenu[] => forPlatform([windowsMenu]);

export const editor_template = dashboard_template;

export const editorpreview_template = (editor: Zoomable): TopMenu[] =>
  forPlatform([
    {
      label: 'Project',
      icon: 'zoom-in',
      items: () => [
        { label: 'Zoom Plus', run: () => editor.zoomPlus() },
        { label: 'Zoom Minus', run: () => editor.zoomMinus() },
        { label: 'Zoom 100%', run: () => editor.viewFullSize() },
      ],
    },
    {
      label: 'Help',
      icon: 'help',
      items: () => [
        { label: 'Minimize', run: () => void shell.setWindowBounds({ state: 'minimized' }) },
        { label: 'Close', run: () => void shell.closeWindow() },
      ],
    },
  ]);

/** A button for each menu. In a crowded bar, those that have an icon show only that. */
export function menuButtons(template: TopMenu[], { isCompact = false } = {}): TemplateResult[] {
  // In a visitor's browser there is no application.
  if (globalThis.qz_main?.PUBLIC) return [];
  return template.map(({ label, icon: name, items }) => {
    const open = async ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, await items());
    return isCompact && name
      ? html`<button class="qz-tool" aria-label=${label} aria-haspopup="menu" @click=${open}>${icon(name)}</button>`
      : html`<button class="qz-btn is-plain" aria-haspopup="menu" @click=${open}>${name && icon(name)}${label}</button>`;
  });
}

/** The asking window has the tick. The workspace window is one of the editors, and stands for the dashboard. */
const windowsMenu: TopMenu = {
  label: 'Windows',
  icon: 'app-window',
  async items() {
    const editors = (await shell.listWindows()).filter(({ page }) => isEditorPage(page));
    const isInEditor = editors.some(({ id }) => id === globalThis.shellWindowId);
    const dashboard = { label: 'Dashboard', checked: !isInEditor, run: () => void shell.showMainWindow() };
    return [
      !editors.some(({ page }) => isWorkspacePage(page)) && dashboard,
      'line',
      ...editors.map(({ id, title }) => ({
        label: title,
        checked: id === globalThis.shellWindowId || undefined,
        // The window may have closed while the menu was open.
        run: () => void shell.focusWindow(id).catch(() => {}),
      })),
    ];
  },
};

/** Services are in the system's own bar alone, as only the system can fill their menu. */
const macMenu: TopMenu = {
  label: 'Quazel',
  items: () => [
    { label: 'About', run: () => void alert('Quazel', { detail: `Version ${shared.qzota.codeVersion ?? shared.release.version}` }) },
    'line',
    { label: 'Hide', run: () => shell.hideApplications('own').catch(tellProblem) },
    { label: 'Hide Others', run: () => shell.hideApplications('others').catch(tellProblem) },
    { label: 'Show All', run: () => shell.hideApplications('none').catch(tellProblem) },
    'line',
    { label: 'Quit', run: () => void shell.closeAllWindows() },
  ],
};

const forPlatform = (template: TopMenu[]) => (IsMacPlatform() ? [macMenu, ...template] : template);
