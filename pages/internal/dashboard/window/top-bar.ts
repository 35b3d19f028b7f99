/*
 * Builds a bar with the home, file and windows buttons, and fills the windows menu only when it is
 * asked for. The list is fetched on each click, so it needs no redraw of the bar to be up to date.
 */
import { html, type TemplateResult } from 'lit';
import { chooseFiles } from '../../common/files/file-windows.ts';
import { icon } from '../../common/icons.ts';
import { logo } from '../../common/logo.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function topBar(main: QZ_Main): TemplateResult {
  return html`<header class="qz-bar">
    <button class="qz-tool" aria-label="Home" @click=${() => main.atelionController.closeAtelion()}>
      ${logo}
    </button>
    <strong class="qz-name">Quazel</strong>
    <span class="qz-grow"></span>
    <button class="qz-btn is-plain" @click=${chooseFiles}>${icon('folder-open')}Open file</button>
    <button class="qz-btn is-plain" aria-haspopup="menu" @click=${(event: Event) => openWindowsMenu(main, event)}>
      ${icon('stack-2')}Windows
    </button>
  </header>`;
}

/** Lists the windows that are open at this moment. */
async function openWindowsMenu(main: QZ_Main, { currentTarget }: Event): Promise<void> {
  // The parameter list has already taken currentTarget from the event; read after this await it
  // would be null, as the browser clears it when dispatch ends.
  const windows = await main.atelionController.projectController.clearnDrawingWindows();
  const editors = windows.map(({ windowid, title }) => ({ label: title, run: () => main.openWindow(windowid) }));
  openMenu(currentTarget as HTMLElement, [{ label: 'Dashboard', checked: true }, 'line', ...editors]);
}
