import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { notice } from '#common/widgets/notice.ts';
import { isOnThisMachine } from '#contract/records/ProviderRecord.ts';
import type { Wording } from './wording.ts';
import './sharing.css';

/** Runs one step at a time, and keeps the reason why the last one has failed. */
export class Steps {
  isRunning = false;
  problem = '';

  constructor(readonly redraw: () => void) {}

  async run(step: () => Promise<unknown>): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    this.problem = '';
    this.redraw();
    try {
      await step();
    } catch (error) {
      this.problem = problemText(error);
    }
    this.isRunning = false;
    this.redraw();
  }
}

export const errorLine = (text: string): unknown =>
  text ? html`<p class="qz-error" role="alert">${icon('alert-circle')}${text}</p>` : nothing;

/** A link that is in use is about to lead nowhere. Capitals make no other address. */
export const addressWarning = (before: string, now: string): unknown =>
  before.toLowerCase() === now.trim().toLowerCase()
    ? nothing
    : html`<p class="qz-message is-warning" role="status">${icon('alert-circle')}The address until now stops working. Everybody who has it needs the new one.</p>`;

interface Field {
  value: string;
  /** Called at every letter. */
  write(text: string): void;
  /** Called by Enter, which then does not press the dialog's main button. */
  submit(): void;
  prefix?: string;
  autofocus?: boolean;
}

export function sharingField(label: string, { value, write, submit, prefix, autofocus }: Field): TemplateResult {
  const useKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    submit();
  };
  return html`<label class="qz-field qz-grow">
    ${prefix ? html`<span class="sharing-prefix">${prefix}</span>` : nothing}
    <input
      aria-label=${label}
      placeholder=${label}
      spellcheck="false"
      autocomplete="off"
      ?autofocus=${autofocus}
      .value=${live(value)}
      @input=${({ currentTarget }: Event) => write((currentTarget as HTMLInputElement).value)}
      @keydown=${useKey}
    />
  </label>`;
}

/** Scrolls to an element that has just appeared and focuses its first field, as a callback of `ref`. */
export function reveal(element?: Element): void {
  queueMicrotask(() => {
    element?.querySelector('input')?.focus({ preventScroll: true });
    element?.scrollIntoView({ block: 'nearest' });
  });
}

/** No other computer reaches the service of this one. */
const isHereOnly = (address: string) => URL.canParse(address) && isOnThisMachine(new URL(address));

export function tellLive(address: string, { saved }: Wording): void {
  notice(isHereOnly(address) ? `${saved}, on this computer only` : saved, { icon: 'check' });
}

/** A public link with its switch; a live one shows its address, from where it works, and its tools. */
export function linkHead(title: string, address: string, offer: string, toggle: (isOn: boolean) => void, tools: unknown): TemplateResult {
  const change = ({ currentTarget }: Event) => toggle((currentTarget as HTMLInputElement).checked);
  const reach = isHereOnly(address) ? html` <span class="qz-tag">This computer only</span>` : nothing;
  return html`<div class="sharing-row">
    <span class="qz-grow qz-clip">${title}${reach}<small class="qz-clip">${address || offer}</small></span>
    ${address ? html`<button class="qz-tool" aria-label="Copy link" @click=${() => copyText(address)}>${icon('copy')}</button>${tools}` : nothing}
    <label class="qz-check"><input type="checkbox" role="switch" aria-label=${title} .checked=${live(address !== '')} @change=${change} /></label>
  </div>`;
}
