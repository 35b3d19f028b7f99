import { html, nothing, type TemplateResult } from 'lit';
import type { EditorController } from '../canvas/EditorController.ts';

/** Shows the first feature that wants this side, or else the open properties panel. Without either the canvas has its room. */
export function propertiesSide(editor: EditorController): TemplateResult {
  const part = editor.partsAt('rightSide').find((part) => part && part !== nothing);
  const content = part ?? editor.lastSetting?.element;
  return html`<aside class="qz-side" aria-label=${part ? nothing : 'Properties'} ?hidden=${!content}>${content}</aside>`;
}
