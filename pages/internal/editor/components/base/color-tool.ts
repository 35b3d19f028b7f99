import './panels.css';
import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import type { Property } from '#common/widgets/controls.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';

/** A colour button in a toolbar that has several, told apart by their icons. */
export function colorTool(label: string, name: IconName, property: Property<string>): TemplateResult {
  const pick = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, label, property);
  return html`<button class="qz-tool editor-color-tool" aria-label=${label} aria-haspopup="dialog" style="--color: ${property.value}" @click=${pick}>
    ${icon(name)}<i></i>
  </button>`;
}
