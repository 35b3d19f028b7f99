import './launcher.css';
import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '../../../common/icons.ts';
import { focusCanvas } from '../../../common/widgets/canvas-focus.ts';
import { toolButton } from '../../../common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { fidelitySwitch } from '../../window/fidelity-switch.ts';

const icons: Readonly<Record<string, IconName>> = {
  QZ_Text: 'letter-t',
  QZ_Rectangle2: 'square',
  QZ_Circle2: 'circle',
  QZ_ImageComp: 'photo',
  QZ_Button2: 'rectangle',
  QZ_CheckBox2: 'square-check',
  QZ_RadioButton2: 'circle-dot',
  QZ_Section: 'section',
};

/** A button for each kind that a key draws, and one for a section. */
export class QuickLauncher {
  constructor(private readonly editor: EditorController) {}

  bar(): TemplateResult {
    return html`<div id="qzWireQuickLauncher" class="qz-float is-dock" role="toolbar" aria-label="Quick launcher">
      ${Object.entries(this.editor.drawingKeys).map(([key, type]) => this.button(key, type))}
      ${this.button('', 'QZ_Section')}
      ${toolButton('Uploaded Images', 'library-photo', () => this.editor.openNavBar('qzNavImagesBtn'))}
      ${fidelitySwitch(this.editor)}
    </div>`;
  }

  private button(key: string, type: string): TemplateResult {
    const { editor } = this;
    const press = (event: Event) => {
      editor.selectCompMode(event);
      focusCanvas(editor.canvas.holder);
    };
    const label = `Draw ${editor.compShortcutNames[type]}${key && ` (${key.toUpperCase()})`}`;
    return html`<button class="qz-tool ${editor.inFidelity(type) === type ? '' : 'is-sketchy'}" data-comp=${type} aria-label=${label} aria-pressed=${editor.compMode === type} @click=${press}>
      ${icon(icons[type] ?? 'shape')}
    </button>`;
  }
}

declare global {
  interface QZ_Main {
    quickLauncher?: QuickLauncher;
    /** The user keeps the launcher outside mini mode too. */
    showLauncher?: boolean;
  }
}
