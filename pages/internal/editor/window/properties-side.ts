import { html, type TemplateResult } from 'lit';
import type { EditorController } from '../canvas/EditorController.ts';

/** Shows the element of the open properties panel, and gives its room to the canvas when there is none. */
export function propertiesSide({ lastSetting }: EditorController): TemplateResult {
  return html`<aside class="qz-side" aria-label="Properties" ?hidden=${!lastSetting}>${lastSetting?.element}</aside>`;
}
