import { html, type TemplateResult } from 'lit';
import { chooseFiles } from '../../common/files/file-windows.ts';
import { icon } from '../../common/icons.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function topBar(main: QZ_Main): TemplateResult {
  return html`<header class="qz-bar">
    <button class="qz-tool" aria-label="Home" @click=${() => main.atelionController.closeAtelion()}>
      <svg class="qz-mark" viewBox="0 0 20 20" aria-hidden="true">
        <path
          d="M10.5 17H5.5A2.5 2.5 0 0 1 3 14.5v-9A2.5 2.5 0 0 1 5.5 3h9A2.5 2.5 0 0 1 17 5.5v5"
          fill="none"
          stroke="currentColor"
          stroke-width="2.4"
          stroke-linecap="round"
        />
        <rect class="handle" x="13" y="13" width="5.6" height="5.6" rx="1.4" />
      </svg>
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
  const windows = await main.atelionController.projectController.clearnDrawingWindows();
  const editors = windows.map(({ windowid, title }) => ({ label: title, run: () => main.openWindow(windowid) }));
  openMenu(currentTarget as HTMLElement, [{ label: 'Dashboard', checked: true }, 'line', ...editors]);
}
