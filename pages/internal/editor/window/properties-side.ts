import { html, nothing, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import type { EditorController } from '../canvas/EditorController.ts';
import { splitter } from './splitter.ts';

/** Shows the first feature that wants this side, or else the open properties panel. Without either the canvas has its room. */
export function propertiesSide(editor: EditorController): TemplateResult {
  const part = editor.partsAt('rightSide').find((part) => part && part !== nothing);
  const isPanelWanted = !editor.isSideHeldBack && (!qz_main.noSidebarMode || editor.viewAdvancedSetting);
  const content = part ?? (isPanelWanted ? editor.lastSetting?.element : undefined);
  const { splitterPosition, splitterMinimumWidth } = editor;
  const mode = editor.CURRENTMODE in splitterPosition ? editor.CURRENTMODE : '';
  const width = splitterPosition[mode] ?? 0;
  const store = (dragged: number) => {
    splitterPosition[mode] = dragged;
  };
  return html`<aside
    class="qz-side editor-right-side"
    style=${styleMap({ width: `${width}px` })}
    aria-label=${part ? 'Details' : 'Properties'}
    ?hidden=${!content}
  >
    ${content}${splitter(editor, { width, dir: -1, minWidth: splitterMinimumWidth[mode] ?? 0, store })}
  </aside>`;
}
