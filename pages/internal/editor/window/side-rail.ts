import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { toggleButton } from '#common/widgets/fields/choices.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { SidePanel } from '../features/Feature.ts';

/** The rail of panel buttons, and beside it the open panel. */
export function sideRail(editor: EditorController): TemplateResult {
  const panels = editor.sidePanels;
  const isShown = editor.sidebarShow && editor.projectObj && editor.hasShownPage;
  const open = isShown ? (panels.find(({ id }) => id === editor.currentNavBarEditorShown) ?? panels[0]) : undefined;
  const part = editor.partsAt('leftSide').find((part) => part && part !== nothing);
  const toggle = (panel: SidePanel) => (panel === open && !part ? editor.hideNavBar() : editor.openNavBar(panel.id));
  const button = (panel: SidePanel) =>
    html`<button id=${panel.id} class="qz-tool" aria-label=${panel.title} aria-pressed=${panel === open && !part} @click=${() => toggle(panel)}>
      ${icon(panel.icon)}
    </button>`;
  const isWithoutProject = !editor.projectObj && editor.loadingProblem !== undefined;
  return html`<aside class="qz-side is-railed ${editor.isSideFloating ? 'is-floating' : ''}" ?hidden=${isWithoutProject || (qz_main.PUBLIC && panels.length === 0)}>
    <nav class="qz-rail" id="qzNavBar" aria-label="Panels">${panels.map(button)}<span class="qz-grow"></span>${editor.partsAt('railFoot')}${miniModeButton()}</nav>
    ${part ? html`<section class="qz-rail-panel">${part}</section>` : open ? panelOf(open, editor) : placeOfPanel(editor)}
  </aside>`;
}

/** The page comes first: until it shows the place stays empty, and loads nothing. */
const placeOfPanel = ({ sidebarShow, isSideFloating, hasShownPage }: EditorController) =>
  sidebarShow && !isSideFloating && !hasShownPage ? html`<section class="qz-rail-panel"></section>` : nothing;

function panelOf({ title, tools, content }: SidePanel, editor: EditorController): TemplateResult {
  return html`<section class="qz-rail-panel" id="qzNavBarContent" aria-label=${title}>
    <div class="qz-side-head">
      <h2 class="qz-heading qz-grow">${title}</h2>
      ${tools?.(editor)}
      ${qz_main.noSidebarMode ? pinButton(editor) : nothing}
      <button class="qz-tool is-small" aria-label="Hide sidebar" @click=${() => editor.hideNavBar()}>${icon('layout-sidebar-left-collapse')}</button>
    </div>
    ${content(editor)}
  </section>`;
}

function miniModeButton(): unknown {
  const isOn = { value: qz_main.noSidebarMode ?? false, write: () => qz_main.toggleMiniMode?.() };
  return qz_main.canSwitchMiniMode ? toggleButton('Mini mode', isOn, 'arrows-maximize', { id: 'qzMiniModeBtn' }) : nothing;
}

const pinButton = (editor: EditorController) =>
  html`<button class="qz-tool is-small" aria-label="Pin sidebar" aria-pressed=${editor.isSidebarPinned} @click=${() => editor.togglePinSidebar()}>
    ${icon('pin')}
  </button>`;
