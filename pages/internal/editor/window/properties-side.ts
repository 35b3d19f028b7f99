import { html, nothing, type TemplateResult } from 'lit';
import { cache } from 'lit/directives/cache.js';
import { styleMap } from 'lit/directives/style-map.js';
import { setCookie } from '#common/utils/cookies.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { splitter } from './splitter.ts';

/**
 * Shows the first feature that wants this side, or else what fits the selection: its properties, or without one those of the page.
 * Where the panel does not stay open, the canvas has its room while nothing is selected.
 */
export function propertiesSide(editor: EditorController): TemplateResult {
  const part = editor.partsAt('rightSide').find((part) => part && part !== nothing);
  const content = part ?? properties(editor);
  const { splitterPosition, splitterMinimumWidth } = editor;
  const mode = editor.CURRENTMODE in splitterPosition ? editor.CURRENTMODE : '';
  const width = splitterPosition[mode] ?? 0;
  const store = (dragged: number) => {
    splitterPosition[mode] = dragged;
    if (!mode) setCookie('panelwidth', String(dragged), { days: 365 });
  };
  return html`<aside
    class="qz-side editor-right-side ${content ? 'is-open' : ''}"
    style=${styleMap({ width: `${width}px` })}
    aria-label=${part ? 'Details' : 'Properties'}
    ?hidden=${!content}
  >
    ${part ?? cache(content)}${splitter(editor, { width, dir: -1, minWidth: splitterMinimumWidth[mode] ?? 0, store })}
  </aside>`;
}

function properties(editor: EditorController): unknown {
  const { lastSetting, insidePanel, keepsPanelOpen, isSideHeldBack, projectObj, loadingProblem } = editor;
  if (keepsPanelOpen) return insidePanel ?? lastSetting?.element ?? (projectObj || !loadingProblem ? pagePanel(editor) : undefined);
  const isWanted = !isSideHeldBack && (!qz_main.noSidebarMode || editor.viewAdvancedSetting);
  return isWanted ? lastSetting?.element : undefined;
}

/** The panel of the page. Only its place is kept until the page shows. */
function pagePanel(editor: EditorController): unknown {
  const { page, hasShownPage } = editor;
  if (!page || !hasShownPage) return html`<div class="editor-settings"></div>`;
  // A page that is drawn beside the project has no settings.
  const content = qz_main.SUGGESTMODE
    ? html`<p class="qz-quiet editor-settings-note">Select something to change it here.</p>`
    : editor.partsAt('pagePanel');
  return html`<div class="editor-settings">
    <header class="qz-side-head"><h2 class="qz-heading qz-grow qz-clip" title=${page.pageName}>${page.pageName}</h2></header>
    <div class="qz-scroll">${content}</div>
  </div>`;
}
