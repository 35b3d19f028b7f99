import { html, type TemplateResult } from 'lit';
import { commandButton } from '#common/widgets/command.ts';
import { type Aligner, alignCommands } from './align-commands.ts';

/** The row of align buttons at the top of a panel for several selected things. */
export function alignRow(aligner: Aligner, count: number): TemplateResult {
  const commands = Object.values(
    alignCommands<Aligner>(
      (aligner) => aligner,
      () => count < 3,
    ),
  );
  return html`<div class="qz-align-row" role="group" aria-label="Align">
    ${commands.map((command) => commandButton(command, aligner))}
  </div>`;
}
