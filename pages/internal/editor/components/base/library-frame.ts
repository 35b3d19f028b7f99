import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { toggleButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** The configuration that a frame gives the library panel each time that it opens. */
export interface PaletteConfig {
  /** Names what fills the panel: a line of `features/library-panel/providers.ts`. */
  readonly provider: string;
  readonly title?: string;
  readonly savedPack?: string;
  readonly savedTab?: string;
  /** What can be done to several frames of this kind at once. */
  readonly multiFrameAction?: MultiFrameAction;
}

export interface MultiFrameAction {
  readonly label: string;
  readonly icon: string;
  readonly title: string;
  run(frames: readonly QZ_Component[]): unknown;
}

/** The action that makes a prototype from frames, once this window can make one. */
export function prototypeAction(run: MultiFrameAction['run']): Pick<PaletteConfig, 'multiFrameAction'> {
  if (!globalThis.qz_main?.editorController?.aiManagerController?.makePrototypeFromSelection) return {};
  const title = 'Convert the ticked wireframes into one interactive prototype';
  return { multiFrameAction: { label: 'Prototype', icon: 'ico-gleam', title, run } };
}

/** A component that the library panel opens for. */
export interface LibraryFrame extends QZ_Component {
  getPaletteConfig(): PaletteConfig;
  /** The panel opens there the next time. */
  rememberPalettePack?(pack: string, tab?: string): void;
  rememberPaletteTab?(tab: string): void;
  getFrameTitle?(): string;
}

export const hasLibrary = (component: object | null | undefined): component is LibraryFrame =>
  component != null && 'getPaletteConfig' in component;

/** The pack that has the templates of all categories: the panel opens there for a user who begins with one. */
export const allTemplates = 'templates-all';

/** Opens the library panel for a frame; with `toggle` it closes when it shows that frame already. */
export async function openFramePalette(component: LibraryFrame, toggle = false, pack?: string): Promise<void> {
  const palette = await qz_main.editorController?.use('framePaletteController');
  if (toggle && palette?.isOpen() && palette.comp === component) palette.close();
  else await palette?.open(component, pack);
}

/** The toolbar button of a frame that opens its library. */
export function libraryButton(editor: EditorController, component: QZ_Component | undefined): unknown {
  if (!hasLibrary(component) || !editor.rights.mayAdd || !editor.hasFeature('framePaletteController')) return '';
  const palette = qz_main.framePaletteController;
  const isOpen = palette?.isOpen() === true && palette.comp === component;
  return toggleButton('Library', { value: isOpen, write: () => void openFramePalette(component, true) }, 'books');
}

/** The button in an empty frame that offers its templates. */
export function templatesButton(frame: LibraryFrame): unknown {
  if (!qz_main.editorController?.hasFeature('framePaletteController') || !QZ_UserSession.isSignedIn()) return '';
  return html`<button class="qz-btn" @click=${() => openFramePalette(frame, false, allTemplates)}>${icon('template')}Templates</button>`;
}

/** Stores what the panel showed last: co-editors hear of it, and it is no step that one could undo. */
export function rememberQuietly<Frame extends QZ_Component>(component: Frame, name: keyof Frame & string, value: string | undefined): void {
  if (!value || value === component[name]) return;
  component.e2xml.addPropSingle(name, value, 'default', true);
  QZ_ChangeManager.CHANGED(true);
}
