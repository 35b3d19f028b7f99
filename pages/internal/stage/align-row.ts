import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { Command } from '#common/widgets/command.ts';
import { type Aligner, alignCommands } from './align-commands.ts';

/** Stands at the top of a panel for several selected things. */
export function alignRow(aligner: Aligner, count: number): TemplateResult {
  const commands: Command<Aligner>[] = Object.values(
    alignCommands<Aligner>(
      (aligner) => aligner,
      () => count < 3,
    ),
  );
  return html`<div class="qz-align-row" role="group" aria-label="Align">
    ${commands.map(
      ({ label, icon: name, isIdle, run }) =>
        html`<button type="button" class="qz-tool" aria-label=${label} ?disabled=${isIdle?.(aligner)} @click=${() => run(aligner)}>
          ${name && icon(name)}
        </button>`,
    )}
  </div>`;
}
