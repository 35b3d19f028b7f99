import { html, type TemplateResult } from 'lit';
import type { Property } from './property.ts';

/** Names with their texts, and under them the content of the chosen one. */
export function tabs<Name extends string>(
  label: string,
  { value, write }: Property<Name>,
  names: Readonly<Record<Name, string>>,
  content: unknown,
): TemplateResult {
  const tab = ([name, text]: [string, unknown]) =>
    html`<button role="tab" aria-selected=${name === value} tabindex=${name === value ? 0 : -1} @click=${() => write(name as Name)}>
      ${text}
    </button>`;
  return html`<div class="qz-tabs" role="tablist" aria-label=${label} @keydown=${chooseByKey}>${Object.entries(names).map(tab)}</div>
    <div role="tabpanel" aria-label=${value ? names[value] : label}>${content}</div>`;
}

function chooseByKey(event: KeyboardEvent): void {
  const all = [...(event.currentTarget as Element).children] as HTMLElement[];
  const at = all.indexOf(event.target as HTMLElement);
  const targets: Record<string, number> = { ArrowRight: (at + 1) % all.length, ArrowLeft: at - 1, Home: 0, End: -1 };
  const next = all.at(targets[event.key] ?? Number.NaN);
  if (targets[event.key] === undefined || !next) return;
  event.preventDefault();
  event.stopPropagation();
  next.focus();
  next.click();
}
