import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '../../common/icons.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { SidePanel } from '../features/Feature.ts';

/** The rail of panel buttons, and beside it the open panel. */
export function sideRail(editor: EditorController): TemplateResult {
  const panels = editor.sidePanels;
  const open = editor.sidebarShow ? (panels.find(({ id }) => id === editor.currentNavBarEditorShown) ?? panels[0]) : undefined;
  const toggle = (panel: SidePanel) => (panel === open ? editor.hideNavBar() : editor.openNavBar(panel.id));
  const button = (panel: SidePanel) =>
    html`<button id=${panel.id} class="qz-tool" aria-label=${panel.title} aria-pressed=${panel === open} @click=${() => toggle(panel)}>
      ${icon(panel.icon)}
    </button>`;
  const isWithoutProject = !editor.projectObj && editor.loadingProblem !== '';
  return html`<aside class="qz-side is-railed" ?hidden=${isWithoutProject}>
    <nav class="qz-rail" id="qzNavBar" aria-label="Panels">${panels.map(button)}</nav>
    ${open ? panelOf(open, editor) : nothing}
  </aside>`;
}

function panelOf({ title, tools, content }: SidePanel, editor: EditorController): TemplateResult {
  return html`<section class="qz-rail-panel" id="qzNavBarContent" aria-label=${title}>
    <div class="qz-side-head">
      <h2 class="qz-heading qz-grow">${title}</h2>
      ${tools?.(editor)}
      <button class="qz-tool is-small" aria-label="Hide sidebar" @click=${() => qz_main.toggleMiniMode?.()}>${icon('layout-sidebar-left-collapse')}</button>
    </div>
    ${content(editor)}
  </section>`;
}
