import './ask-address.css';
import { html, render } from 'lit';
import { closePopover, openPopover } from '#common/widgets/popover.ts';

interface Asked extends Record<'label' | 'value' | 'action', string> {
  /** May ask the user. What it does not accept stays in the field. */
  readonly accepts?: (text: string) => Promise<boolean>;
}

/** A field for a web address beside a button of a toolbar. `take` gets the trimmed text, which may be empty. */
export function askAddress(anchor: HTMLElement, { label, value, action, accepts }: Asked, take: (text: string) => void): void {
  const form = Object.assign(document.createElement('form'), { className: 'qz-popover ask-address', ariaLabel: label });
  render(
    html`<span class="qz-field"><input autofocus aria-label=${label} placeholder="https://" .value=${value} /></span>
      <button type="button" class="qz-btn" @click=${() => closePopover(anchor)}>Cancel</button>
      <button class="qz-btn is-main">${action}</button>`,
    form,
  );
  form.onsubmit = async (event) => {
    event.preventDefault();
    const text = form.querySelector('input')?.value.trim() ?? '';
    if (accepts && !(await accepts(text))) return;
    closePopover(anchor);
    take(text);
  };
  openPopover(anchor, form, { outlastsQuestions: accepts !== undefined });
}

export const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text);

export const withScheme = (text: string): string => (isWebAddress(text) ? text : `https://${text}`);

/** The host name of an address; empty for what is no address. */
export const hostOf = (address: string): string => URL.parse(address)?.hostname.replace(/^www\./, '') ?? '';
