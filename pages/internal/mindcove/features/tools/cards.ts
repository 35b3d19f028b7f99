import { html, nothing, type TemplateResult } from 'lit';
import type { QZ_ComponentItem } from '#editor/components/base/family.ts';
import type { TopbarController } from './TopbarController.ts';

export const columns = 4;

/** Kinds with their pictures. A click adds one, or does what `pick` says; dragging always places it. */
export function cards(topbar: TopbarController, items: readonly QZ_ComponentItem[], pick?: (type: string) => unknown): TemplateResult {
  const add = (type: string) => {
    topbar.add2RecentComp(type);
    return topbar.add(type);
  };
  const card = ({ n: type, l: label, role, outline = '', solid = '' }: QZ_ComponentItem, index: number) =>
    html`<button
      class="qz-element"
      tabindex=${index === 0 ? 0 : -1}
      @click=${() => (pick ?? add)(type)}
      @pointerdown=${(event: PointerEvent) => topbar.drag(event, type)}
    >
      <svg viewBox="0 0 96 56" aria-hidden="true"><path class="is-solid" d=${solid} /><path d=${outline} /></svg>
      <span class="qz-clip">${label}</span>${role ? html`<small>${role}</small>` : nothing}
    </button>`;
  return html`<div class="board-cards" style="--columns: ${columns}" @keydown=${useArrows}>${items.map(card)}</div>`;
}

function useArrows(event: KeyboardEvent): void {
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: columns, ArrowUp: -columns }[event.key];
  if (!step) return;
  event.preventDefault();
  const all = [...(event.currentTarget as Element).children] as HTMLElement[];
  all[all.indexOf(event.target as HTMLElement) + step]?.focus();
}
