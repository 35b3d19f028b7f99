import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { Line } from './aligning.ts';

/** What puts several things in line. */
export interface Aligner {
  align(line: Line): void;
  distribute(axis: 'x' | 'y'): void;
}

const aligning: readonly (readonly [line: Line, label: string, icon: IconName])[] = [
  ['left', 'Align Left', 'layout-align-left'],
  ['center', 'Align Center', 'layout-align-center'],
  ['right', 'Align Right', 'layout-align-right'],
  ['top', 'Align Top', 'layout-align-top'],
  ['middle', 'Align Middle', 'layout-align-middle'],
  ['bottom', 'Align Bottom', 'layout-align-bottom'],
];

/** Stands at the top of a panel for several selected things. Only three or more can have equal gaps. */
export function alignRow(aligner: Aligner, count: number): TemplateResult {
  const spread = (axis: 'x' | 'y', label: string, name: IconName) =>
    html`<button type="button" class="qz-tool" aria-label=${label} ?disabled=${count < 3} @click=${() => aligner.distribute(axis)}>${icon(name)}</button>`;
  return html`<div class="qz-align-row" role="group" aria-label="Align">
    ${aligning.map(([line, label, name]) => toolButton(label, name, () => aligner.align(line)))}
    ${spread('x', 'Distribute Horizontally', 'layout-distribute-vertical')}${spread('y', 'Distribute Vertically', 'layout-distribute-horizontal')}
  </div>`;
}
