/*
 * Draws the floating toolbar from which shapes are chosen, and swaps its buttons for a prompt
 * field while the user asks the assistant. `isAsking` decides between the two and is changed only
 * through `ask`, which also redraws the editor. The drawing buttons follow the editor's
 * `drawingKeys`, so a key added there gets its button here. A successful prompt or a cancel leads
 * back to the buttons.
 */
import { offersAI } from '#common/utils/ai.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import './launcher.css';
import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { promptRow } from '../../components/base/prompt-row.ts';
import { fidelitySwitch } from '../../window/fidelity-switch.ts';
import { generateQuickLaunchAI, helpHint, promptHint } from './quick-prompt.ts';
import { toolMenus } from './tool-menus.ts';

/**
 * A type that is missing here gets the general 'shape' icon.
 */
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

/** A button for each kind that a key draws, one for a section, and menus with all others that are often drawn. */
export class QuickLauncher {
  /** The user writes to the assistant, in the place of the buttons. */
  private isAsking = false;

  constructor(private readonly editor: EditorController) {}

  bar(): TemplateResult {
    return html`<div id="qzWireQuickLauncher" class="qz-float is-dock" role="toolbar" aria-label="Quick launcher">
      ${this.isAsking ? this.prompt() : this.buttons()}
    </div>`;
  }

  private buttons(): TemplateResult {
    const hasAssistant = this.editor.hasFeature('hvoController') && offersAI();
    // The section has no key in this bar, so it is passed an empty one and its label ends without
    // brackets.
    return html`${Object.entries(this.editor.drawingKeys).map(([key, type]) => this.button(key, type))}
      ${this.button('', 'QZ_Section')} ${toolMenus(this.editor)}
      ${toolButton('Uploaded Images', 'library-photo', () => this.editor.openNavBar('qzNavImagesBtn'))}
      ${hasAssistant ? toolButton('Generate with AI', 'sparkles', () => this.ask(true)) : nothing}
      ${fidelitySwitch(this.editor)}`;
  }

  /** The examples can be had without typing, too. */
  private prompt(): unknown {
    // Looked up at each use, because the input exists only while the prompt is drawn.
    const field = () => document.querySelector<HTMLInputElement>('#qzWireQuickLauncher input');
    const send = async (words = field()?.value ?? '') => {
      // Only a truthy result closes the prompt. Otherwise it stays open, so the words can be
      // changed and sent again.
      if (await generateQuickLaunchAI(this.editor, words)) this.ask(false);
    };
    return promptRow(
      promptHint,
      () => void send(),
      () => this.ask(false),
      '',
      toolButton(helpHint, 'help', () => void send('help')),
    );
  }

  private ask(isAsking: boolean): void {
    this.isAsking = isAsking;
    this.editor.redraw();
    // The input is not there until the redraw has been carried out, so the focus has to wait for
    // the next frame.
    inNextFrame(() => {
      if (isAsking) document.querySelector<HTMLElement>('#qzWireQuickLauncher input')?.focus();
    });
  }

  private button(key: string, type: string): TemplateResult {
    const { editor } = this;
    // Only the event is handed on, and the button carries its type in `data-comp`. The focus then
    // goes to the canvas, so that the next keys are not pressed on the button.
    const press = (event: Event) => {
      editor.selectCompMode(event);
      focusCanvas(editor.canvas.holder);
    };
    // The key "r" adds " (R)" to the label, and an empty key adds nothing.
    const label = `Draw ${editor.compShortcutNames[type]}${key && ` (${key.toUpperCase()})`}`;
    // A type that the present fidelity replaces by another is marked as sketchy.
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
